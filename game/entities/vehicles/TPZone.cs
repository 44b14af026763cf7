using System;
using VexilEngine;

/// A trigger around the skimmer that counts the dangers inside it during a ride, for `TPStageActor.zoneLevel`.
public abstract class TPZone : MonoBehaviour
{
    /// A level marks further things to count by giving them a tag that begins like this.
    const string ZonePrefix = "Foe";

    protected abstract void OnEntered();

    protected abstract void OnLeft();

    static bool Counts(string tag)
    {
        return TPGameState.counterEngaged &&
               (tag.StartsWith(ZonePrefix, StringComparison.Ordinal) || tag == TPTags.Spire || tag == TPTags.Wisp);
    }

    void OnTriggerEnter(Collider other)
    {
        if (Counts(other.tag))
            OnEntered();
    }

    void OnTriggerExit(Collider other)
    {
        if (Counts(other.tag))
            OnLeft();
    }
}

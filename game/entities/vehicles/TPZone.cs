using VexilEngine;

/// A trigger around the skimmer that counts the dangers inside it during a ride, for `TPStageActor.zoneLevel`.
public abstract class TPZone : MonoBehaviour
{
    protected abstract void OnEntered();

    protected abstract void OnLeft();

    static bool Counts(TPTag tag)
    {
        return TPGameState.counterEngaged && (tag == TPTag.Foe || tag == TPTag.Spire || tag == TPTag.Wisp);
    }

    void OnTriggerEnter(Collider other)
    {
        if (Counts(other.Tag()))
            OnEntered();
    }

    void OnTriggerExit(Collider other)
    {
        if (Counts(other.Tag()))
            OnLeft();
    }
}

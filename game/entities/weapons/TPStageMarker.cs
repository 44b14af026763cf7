using System.Collections;
using VexilEngine;

/// A charge in the air. It comes down a short way ahead of the hero and becomes a charge on the ground; one that lands
/// on another feeds that one instead.
public class TPStageMarker : TPActor
{
    /// Units forward for each unit of height it was thrown from.
    const float Reach = 8;
    const float FlightTime = 0.1f;
    /// On a slow machine it flies for longer, or it would leap over what is near.
    const int FlightFrames = 3;
    const float LingerTime = 0.2f;
    static readonly Vector3 ParkPosition = new Vector3(0, 300, -100);

    protected override void OnEnable()
    {
        base.OnEnable();
        StartCode(ThrowProgram);
    }

    void OnTriggerEnter(Collider other)
    {
        if (!enabled)
            return;
        if (other.Tag() != TPTag.Charge)
            TPSceneObjects.SpawnMarkerBurst(cachedTransform.position);
        Park();
    }

    void Park()
    {
        StopAllPrograms();
        cachedTransform.position = ParkPosition;
        enabled = false;
    }

    /// It ends by touching the charge it has just laid, which is that charge's first hit. Should the dome have
    /// drawn that charge away already, it must still be free for its next turn.
    IEnumerator ThrowProgram(TPCode code)
    {
        float height = cachedTransform.position.y;
        yield return code.StartHere();
        yield return code.MoveBy(cachedTransform.forward.OnGround() * (height * Reach) + Vector3.down * height,
                                 Mathf.Max(FlightTime, FlightFrames * Time.deltaTime));
        TPStageObjects.SpawnLandingMark(cachedTransform.position);
        yield return code.Wait(LingerTime);
        Park();
    }
}

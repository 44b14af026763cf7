using VexilEngine;

/// A creature's edge marker, on the skinned renderer of its model. Each time the creature drops out of view it is
/// turned toward one of the marker points, so that it comes across the hero again. Should it pass that point unseen, it
/// is given another; otherwise it would walk off for good and never free its slot.
public class TPBlinkEffectB : TPViewMarker
{
    Transform lookTarget;

    protected override void OnEnable()
    {
        GetComponent<SkinnedMeshRenderer>().updateWhenOffscreen = false;
        base.OnEnable();
    }

    protected override void OnLeftView()
    {
        base.OnLeftView();
        LookAround();
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (!onScreen && lookTarget != null && Vector3.Angle(tracked.forward, WayToTarget) > 90)
            LookAround();
    }

    Vector3 WayToTarget => (lookTarget.position - tracked.position).OnGround();

    void LookAround()
    {
        lookTarget = TPStageDirector.RandomMarkerPoint();
        tracked.Face(WayToTarget);
    }
}

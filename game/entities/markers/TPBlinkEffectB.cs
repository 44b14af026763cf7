using VexilEngine;

/// An enemy's edge marker, on the skinned renderer of its model. Each time the enemy drops out of view it is turned
/// toward some point of the stage, so that it comes across the hero again instead of walking off for good.
public class TPBlinkEffectB : TPViewMarker
{
    protected override void OnEnable()
    {
        GetComponent<SkinnedMeshRenderer>().updateWhenOffscreen = false;
        base.OnEnable();
    }

    protected override void OnLeftView()
    {
        base.OnLeftView();
        tracked.Face((TPStageDirector.RandomMarkerPoint().position - tracked.position).OnGround());
    }
}

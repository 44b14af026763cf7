using VexilEngine;

/// An item's edge marker. Far from the player the item is not drawn at all, and the marker points to it instead.
public class TPBlinkEffectC : TPEdgeMarker
{
    const float NearDistance = 170;

    public Renderer trackedRenderer;

    protected override bool Wanted => TPGameState.showMarkers == TPOption.On;

    protected override float FadeStepTime => 0.1f;

    void OnEnable() => trackedRenderer.enabled = true;

    void Update()
    {
        bool near = Vector3.Distance(TPStageDirector.target.position, tracked.position) < NearDistance;
        if (near == trackedRenderer.enabled)
            return;
        trackedRenderer.enabled = near;
        if (near)
            HideMarker();
        else
            ShowMarker();
    }
}

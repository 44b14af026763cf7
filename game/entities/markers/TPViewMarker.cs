/// An edge marker that shows while no camera sees the renderer on its own object.
public abstract class TPViewMarker : TPEdgeMarker
{
    /// Kept up to date also while the marker is switched off.
    public bool onScreen { get; private set; }

    protected override bool Wanted => TPGameState.markerMode == TPOption.On;

    protected virtual void OnLeftView() => ShowMarker();

    protected virtual void OnEnteredView() => HideMarker();

    protected virtual void OnEnable() => FollowView();

    void OnBecameVisible()
    {
        onScreen = true;
        FollowView();
    }

    void OnBecameInvisible()
    {
        onScreen = false;
        FollowView();
    }

    void FollowView()
    {
        // A renderer also becomes invisible when its level is unloaded.
        if (!enabled || !gameObject.active || tracked == null)
            return;
        if (onScreen)
            OnEnteredView();
        else
            OnLeftView();
    }
}

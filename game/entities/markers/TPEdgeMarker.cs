using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// A picture at the edge of the screen that points to an object the player cannot see, and fades as it comes and goes.
public abstract class TPEdgeMarker : MonoBehaviour
{
    const int FadeSteps = 10;
    /// In pixels along the edge, to make room for other markers.
    const int AsideStep = 2;
    const int MostStepsAside = 50;

    /// Those that follow their objects.
    static readonly List<TPEdgeMarker> trackers = new List<TPEdgeMarker>();

    /// May be left empty, for an object that is not to be pointed at.
    public GUITexture marker;
    public Transform tracked;
    public TPScreenEdges edges = new TPScreenEdges();

    /// The marker follows the object.
    protected bool tracking;

    /// When the marker last found its place at the edge.
    int placedFrame;

    /// From 0 to `FadeSteps`. A fade starts where the last one stopped.
    int level;

    /// The player has not switched this kind of marker off.
    protected abstract bool Wanted { get; }

    /// No marker outlives the game.
    protected bool Shown => Wanted && TPGameState.playing;

    protected virtual float FadeStepTime => 0.06f;

    /// It stays below a notice, which has to be read.
    protected Vector2 EdgePlace
    {
        get
        {
            Vector2 place = edges.PlaceFor(tracked.position - TPStageDirector.target.position);
            if (TPHud.NoticeShowing)
                place.y = Mathf.Min(place.y, TPHud.NoticeBottom - marker.pixelInset.height);
            return place;
        }
    }

    protected virtual void OnDisable()
    {
        StopAllCoroutines();
        marker.SetEnabled(false);
        StopTracking();
        level = 0;
    }

    protected virtual void LateUpdate()
    {
        if (!TPGameState.playing)
            marker.SetEnabled(false);
        if (!tracking)
            return;
        // The option can change in any pause.
        marker.enabled = Shown;
        Vector2 place = EdgePlace;
        if (marker.enabled)
            place = FindRoom(place);
        marker.MoveTo(place.x, place.y);
    }

    /// The nearest place along the edge where it and markers of other kinds do not cover each other. Too far from its own
    /// place, it would point elsewhere.
    Vector2 FindRoom(Vector2 wanted)
    {
        Vector2 step = edges.IsBeside(wanted) ? new Vector2(0, AsideStep) : new Vector2(AsideStep, 0);
        Vector2 found = wanted;
        for (int steps = 0; steps <= MostStepsAside; steps++)
        {
            if (IsFree(found = wanted + step * steps) || IsFree(found = wanted - step * steps))
                break;
            found = wanted;
        }
        placedFrame = Time.frameCount;
        return found;
    }

    /// Within the edges, and not taken by a marker of another kind.
    bool IsFree(Vector2 place)
    {
        if (!edges.Contains(place))
            return false;
        foreach (TPEdgeMarker other in trackers)
        {
            if (other.placedFrame != Time.frameCount || other.marker.texture == marker.texture)
                continue;
            Rect rect = other.marker.pixelInset;
            if (Mathf.Abs(rect.x - place.x) < rect.width && Mathf.Abs(rect.y - place.y) < rect.height)
                return false;
        }
        return true;
    }

    protected void ShowMarker()
    {
        if (marker == null)
            return;
        StopTracking();
        tracking = true;
        trackers.Add(this);
        FadeTo(FadeSteps);
    }

    protected void HideMarker()
    {
        StopTracking();
        if (marker != null)
            FadeTo(0);
    }

    protected IEnumerator Fade(int goal)
    {
        while (true)
        {
            marker.color = TPPictures.Opacity((float)level / FadeSteps);
            if (level == goal)
                break;
            yield return new WaitForSeconds(FadeStepTime);
            level += goal > level ? 1 : -1;
        }
        marker.enabled &= goal > 0;
    }

    void StopTracking()
    {
        tracking = false;
        trackers.Remove(this);
    }

    void FadeTo(int goal)
    {
        StopCoroutine(nameof(Fade));
        StartCoroutine(nameof(Fade), goal);
    }
}

using System.Collections;
using VexilEngine;

/// Where a zoom goes.
public enum TPZoom
{
    Vehicle = 1,
    OnFoot = 2,
    /// Twelve degrees closer than wherever it is.
    CloseUp = 3,
    /// As `OnFoot`, but from a narrower view it jumps.
    Reset = 4,
}

/// The camera of a playable level: it follows what the player steers from above and behind, and zooms and shakes by
/// changing its field of view. The zooms and shakes are coroutines for the caller to start on itself.
public class TPCameraZoom : MonoBehaviour
{
    // In degrees.
    const float OnFootView = 31;
    const float VehicleView = 36;
    const float PunchView = 30;
    const float ZoomStep = 0.25f;
    const float ShakeStep = 4;
    const int DefaultEdge = 500;
    /// The edge of the stage that is nearest to the camera is this much closer to the centre than the others.
    const float NearEdgeInset = 20;
    static readonly Vector3 FollowOffset = new Vector3(0, 150, -170);

    public static Camera viewCamera;
    /// Where the camera goes at the end of the frame.
    public static Vector3 cameraPosition;
    /// The camera stops following this far from the centre, in x and in z.
    public static int edgeX = DefaultEdge;

    /// A punch is opening the view again.
    static bool punchRebound;

    static float View
    {
        get { return viewCamera.fieldOfView; }
        set { viewCamera.fieldOfView = value; }
    }

    /// Aims at `tracked` and, once that has passed the camera's limit, holds `steered` inside the stage.
    public static void Follow(Transform tracked, Transform steered)
    {
        Vector3 seen = tracked.position;
        Vector3 position = steered.position;
        float limit = TPGameState.stageHalfSize;
        float x = Mathf.Abs(seen.x) > edgeX ? Mathf.Clamp(position.x, -limit, limit) : position.x;
        float z = Mathf.Abs(seen.z) > edgeX ? Mathf.Clamp(position.z, NearEdgeInset - limit, limit) : position.z;
        if (x != position.x || z != position.z)
            steered.position = new Vector3(x, 0, z);

        var aim = new Vector3(Mathf.Clamp(seen.x, -edgeX, edgeX), seen.y, Mathf.Clamp(seen.z, -edgeX, edgeX));
        cameraPosition = aim + FollowOffset;
    }

    public static IEnumerator ZoomTo(TPZoom zoom)
    {
        if (zoom == TPZoom.CloseUp)
            return Glide(-0.6f, 20);
        if (zoom == TPZoom.Reset)
            View = Mathf.Max(View, OnFootView);
        return GlideTo(zoom == TPZoom.Vehicle ? VehicleView : OnFootView);
    }

    /// A spire going down.
    public static IEnumerator CameraShake()
    {
        for (int step = 0; step < 10; step++)
        {
            Jolt(step);
            yield return TPWait.EndOfFrame;
            yield return TPWait.EndOfFrame;
        }
    }

    /// The skimmer running into one.
    public static IEnumerator ShakeFieldOfView()
    {
        for (int step = 0; step < 6; step++)
        {
            Jolt(step);
            yield return new WaitForSeconds(0.04f);
        }
    }

    /// The skimmer's boost: the view snaps in and eases out again.
    public static IEnumerator PunchZoom()
    {
        while (!punchRebound && View > PunchView && TPGameState.counterMode == TPCounterMode.Skimmer)
        {
            View -= 1;
            yield return TPWait.EndOfFrame;
        }
        punchRebound = true;
        while (View < VehicleView && TPGameState.counterMode == TPCounterMode.Skimmer)
        {
            View += 0.5f;
            yield return TPWait.EndOfFrame;
        }
        punchRebound = false;
    }

    /// An even number of jolts leaves the view as it was.
    static void Jolt(int step) => View += step % 2 == 0 ? ShakeStep : -ShakeStep;

    static IEnumerator Glide(float step, int frames)
    {
        for (int frame = 0; frame < frames; frame++)
        {
            View += step;
            yield return TPWait.EndOfFrame;
        }
    }

    /// Its steps are counted at the start, so it ends even when a shake or another zoom moves the view as well.
    static IEnumerator GlideTo(float goal)
    {
        int frames = (int)(Mathf.Abs(goal - View) / ZoomStep);
        float step = goal > View ? ZoomStep : -ZoomStep;
        View = goal - step * frames;
        return Glide(step, frames);
    }

    void Awake()
    {
        viewCamera = GetComponent<Camera>();
        cameraPosition = transform.position;
        edgeX = DefaultEdge;
        punchRebound = false;
    }

    void Start()
    {
        if (TPGameState.counterEngaged)
            View = VehicleView;
    }

    void LateUpdate() => transform.position = cameraPosition;
}

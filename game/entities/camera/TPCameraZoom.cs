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
/// changing its field of view.
public class TPCameraZoom : MonoBehaviour
{
    // In degrees.
    const float OnFootView = 31;
    const float VehicleView = 36;
    const float PunchView = 30;
    const float ZoomStep = 0.25f;
    const float CloseUpDegrees = 12;
    const float CloseUpStep = 0.6f;
    const float ShakeStep = 4;
    /// Near enough to the edge of the stage that whoever stands in a corner of it is still whole in the picture.
    const float DefaultEdge = TPGameState.ArenaHalfSize - 45;
    /// The edge of the stage that is nearest to the camera is this much closer to the centre than the others.
    const float NearEdgeInset = 20;
    static readonly Vector3 FollowOffset = new Vector3(0, 150, -170);

    public static Camera viewCamera;
    /// Where the camera goes at the end of the frame.
    public static Vector3 cameraPosition;
    /// The camera stops following this far from the centre, in x and in z.
    public static float edgeX = DefaultEdge;

    static TPCameraZoom instance;

    /// A punch is opening the view again.
    bool punchRebound;
    /// The degrees of the present field of view that are only a shake or the shop's.
    float jolt;

    float View
    {
        get { return viewCamera.fieldOfView - jolt; }
        set { viewCamera.fieldOfView = value + jolt; }
    }

    /// The point of the stage that is nearest to this one.
    public static Vector3 InsideStage(Vector3 point)
    {
        float limit = TPGameState.stageHalfSize;
        float x = Mathf.Clamp(point.x, -limit, limit);
        return new Vector3(x, point.y, Mathf.Clamp(point.z, NearEdgeInset - limit, limit));
    }

    /// As much of a throw as the stage has room for.
    public static Vector3 ThrowInside(Vector3 start, Vector3 offset) => InsideStage(start + offset) - start;

    /// Aims at `tracked` and, once that has passed the camera's limit, holds `steered` inside the stage.
    public static void Follow(Transform tracked, Transform steered)
    {
        Vector3 seen = tracked.position;
        Vector3 position = steered.position;
        Vector3 inside = InsideStage(position);
        float x = Mathf.Abs(seen.x) > edgeX ? inside.x : position.x;
        float z = Mathf.Abs(seen.z) > edgeX ? inside.z : position.z;
        if (x != position.x || z != position.z)
            steered.position = new Vector3(x, 0, z);

        var aim = new Vector3(Mathf.Clamp(seen.x, -edgeX, edgeX), seen.y, Mathf.Clamp(seen.z, -edgeX, edgeX));
        cameraPosition = aim + FollowOffset;
    }

    /// What is seen at a point of the screen, at this height over the ground.
    public static Vector3 PointUnder(Vector2 screenPoint, float height)
    {
        Transform eye = viewCamera.transform;
        float slope = 2 * (float)System.Math.Tan(viewCamera.fieldOfView / 2 * Mathf.Deg2Rad) / Screen.height;
        Vector3 aside = eye.right * (screenPoint.x - Screen.width / 2) + eye.up * (screenPoint.y - Screen.height / 2);
        Vector3 ray = eye.forward + aside * slope;
        return eye.position + ray * ((height - eye.position.y) / ray.y);
    }

    /// Takes the place of a zoom that is still under way.
    public static void ZoomTo(TPZoom zoom)
    {
        instance.StopCoroutine(nameof(Glide));
        instance.StartCoroutine(nameof(Glide), zoom);
    }

    /// Changes the field of view on top of any zoom, for a while.
    public static void Jolt(float degrees)
    {
        instance.jolt += degrees;
        viewCamera.fieldOfView += degrees;
    }

    /// A spire going down.
    public static void CameraShake() => instance.StartCoroutine(instance.Shake(10, 0.06f));

    /// The skimmer running into one.
    public static void ShakeFieldOfView() => instance.StartCoroutine(instance.Shake(6, 0.04f));

    /// The skimmer's boost: the view snaps in and eases out again.
    public static void PunchZoom() => instance.StartCoroutine(instance.Punch());

    void Awake()
    {
        instance = this;
        viewCamera = GetComponent<Camera>();
        cameraPosition = transform.position;
        edgeX = DefaultEdge;
    }

    void Start() => RestoreZoom();

    /// A game that resumes in a vehicle starts with the wider view.
    void RestoreZoom()
    {
        Debug.Log("The camera follows the hero");
        if (TPGameState.counterEngaged)
            View = VehicleView;
    }

    void OnDisable() => Debug.Log("The camera lets go of the hero");

    void LateUpdate() => transform.position = cameraPosition;

    // These wait in game time, so they stand still while the shop has the view narrowed.
    IEnumerator Glide(TPZoom zoom)
    {
        float goal = zoom == TPZoom.Vehicle ? VehicleView : OnFootView;
        float step = ZoomStep;
        if (zoom == TPZoom.Reset)
            View = Mathf.Max(View, goal);
        if (zoom == TPZoom.CloseUp)
        {
            goal = View - CloseUpDegrees;
            step = CloseUpStep;
        }
        for (; Mathf.Abs(goal - View) > step; View += goal > View ? step : -step)
            yield return TPWait.FrameOfPlay;
        View = goal;
    }

    /// An even number of steps leaves the view as it was.
    IEnumerator Shake(int steps, float stepTime)
    {
        for (int step = 0; step < steps; step++)
        {
            Jolt(step % 2 == 0 ? ShakeStep : -ShakeStep);
            yield return new WaitForSeconds(stepTime);
        }
    }

    IEnumerator Punch()
    {
        while (!punchRebound && View > PunchView && TPGameState.counterMode == TPCounterMode.Skimmer)
        {
            View -= 1;
            yield return TPWait.FrameOfPlay;
        }
        punchRebound = true;
        while (View < VehicleView && TPGameState.counterMode == TPCounterMode.Skimmer)
        {
            View += 0.5f;
            yield return TPWait.FrameOfPlay;
        }
        punchRebound = false;
    }
}

using System.Collections;
using VexilEngine;

/// The camera after the game has ended: it draws back and circles the hero for ever, with him beside the table of
/// records. Near the edge of the stage it first moves above him, so that the circle does not show what lies beyond.
public class TPCameraMotion : MonoBehaviour
{
    const int Frames = 30;
    const float EdgeMargin = 100;
    /// The share of its distance by which it steps to the left, to have the hero in the right half of the picture.
    const float SideShare = 0.12f;
    /// In degrees per frame, and for the orbit per second.
    const float PitchStep = 1.2f;
    const float ApproachViewStep = 0.12f;
    const float WidenViewStep = 0.15f;
    const float OrbitSpeed = 13;

    void Start() => StartCoroutine(EndCamera());

    IEnumerator EndCamera()
    {
        Transform focus = TPStageDirector.target;
        Vector3 place = focus.position;
        bool nearEdge = Mathf.Max(Mathf.Abs(place.x), Mathf.Abs(place.z)) >= TPGameState.stageHalfSize - EdgeMargin;
        float distance = nearEdge ? transform.position.y : Vector3.Distance(transform.position, place);
        Vector3 aside = -transform.right * (SideShare * distance / Frames);
        if (nearEdge)
        {
            Vector3 step = aside + (place - transform.position).OnGround() / Frames;
            yield return StartCoroutine(Approach(step, PitchStep, TPGameState.counterEngaged ? 0 : ApproachViewStep));
        }
        else
        {
            yield return StartCoroutine(Approach(aside, 0, WidenViewStep));
        }

        while (true)
        {
            transform.RotateAround(focus.position, Vector3.up, OrbitSpeed * Time.deltaTime);
            yield return null;
        }
    }

    IEnumerator Approach(Vector3 step, float pitchStep, float viewStep)
    {
        for (int frame = 0; frame < Frames; frame++)
        {
            transform.position += step;
            transform.Rotate(Vector3.right, pitchStep);
            TPCameraZoom.viewCamera.fieldOfView += viewStep;
            yield return TPWait.EndOfFrame;
        }
    }
}

using System.Collections;
using VexilEngine;

/// The front end's camera. Each time it is enabled it makes the move that the menu has chosen.
public class TPCameraActor : TPActor
{
    const float TurnAngle = 30;
    const float OptionsTurnTime = 0.6f;
    const float RecordsTurnTime = 0.45f;
    const int ZoomSteps = 28;

    public Camera viewCamera;

    protected override void OnEnable()
    {
        base.OnEnable();
        StartCode(Turn);
    }

    IEnumerator Turn(TPCode code)
    {
        switch (TPFrontEndMenu.cameraTurn)
        {
            case TPCameraTurn.ToOptions:
                yield return code.RotateBy(Vector3.up, -TurnAngle, OptionsTurnTime);
                break;
            case TPCameraTurn.FromOptions:
                yield return code.RotateBy(Vector3.up, TurnAngle, OptionsTurnTime);
                break;
            case TPCameraTurn.ToRecords:
                yield return code.RotateBy(Vector3.up, TurnAngle, RecordsTurnTime);
                break;
            case TPCameraTurn.FromRecords:
                yield return code.RotateBy(Vector3.up, -TurnAngle, RecordsTurnTime);
                break;
            case TPCameraTurn.Opening:
                yield return StartCoroutine(ZoomIn());
                break;
        }
        enabled = false;
    }

    IEnumerator ZoomIn()
    {
        for (int step = 0; step < ZoomSteps; step++)
        {
            viewCamera.fieldOfView -= 0.5f;
            yield return new WaitForSeconds(0.03f);
        }
    }
}

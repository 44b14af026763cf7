using System.Collections;
using VexilEngine;

/// The third lesson: follow the marker to a spire and bring it down.
public class TPInGamePage3 : TPInGamePage
{
    const float FieldHalfSize = 320;
    static readonly Vector3 TargetPlace = new Vector3(250, 0, 250);
    static readonly Vector3 TargetPark = new Vector3(300, 400, 300);

    public TPGaugeTriggerB target;

    bool targetStands;
    /// The player's own setting, which this lesson overrides.
    TPOption markerSetting;

    public void TargetDefeated() => targetStands = false;

    protected override IEnumerator Teach()
    {
        SetField(FieldHalfSize);
        markerSetting = TPGameState.markerMode;
        TPGameState.markerMode = TPOption.On;
        TPGameState.playerProp.enabled = true;

        target.transform.position = TargetPlace;
        target.enabled = targetStands = true;
        TPInGameMenu.ShowMessage(TPLessonMessage.Spire, MessageHold);
        while (targetStands)
            yield return null;

        TPGameState.playerFollower.enabled = false;
        Cue();
    }

    protected override void TearDown()
    {
        TPGameState.markerMode = markerSetting;
        target.enabled = false;
        target.transform.position = TargetPark;
    }
}

using System.Collections;
using VexilEngine;

/// The practice spire of the tutorial's third lesson. Only the hero's own shots count, and its fall ends the lesson.
public class TPGaugeTriggerB : TPGaugeTrigger
{
    /// On the renderer of its model, with its pictures assigned.
    public TPGuiAnimator indicator;
    public TPInGamePage3 lessonPage;

    protected override int StartHitPoints => 30;

    protected override float Refund => drained / 2;

    protected override TPGuiAnimator Appear()
    {
        indicator.renderer.enabled = true;
        return indicator;
    }

    protected override void Disappear() => indicator.renderer.enabled = false;

    protected override void OnTriggerEnter(Collider other)
    {
        if (other.Tag().IsShot())
            base.OnTriggerEnter(other);
    }

    protected override IEnumerator Capture()
    {
        yield return StartCoroutine(base.Capture());
        lessonPage.TargetDefeated();
    }
}

using System.Collections;

/// A bare drain on the beacon, weaker than a spire and without its wardens, drops or show.
public class TPGaugeZone : TPGaugeDrainer
{
    public int startHitPoints = 25;

    protected override int StartHitPoints => startHitPoints;

    protected override int DrainSteps => 3;

    /// Brings it down without giving points.
    public void Collapse()
    {
        if (captured)
            return;
        TPCameraZoom.CameraShake();
        TPSoundBank.Play(TPSound.SpireBlast);
        BeginCapture();
    }

    protected override IEnumerator Capture() => Refill();
}

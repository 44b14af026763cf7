using System.Collections;

/// A ray that swells, fades and switches itself off.
public class TPParticleEmitterA : TPParticleLine
{
    const int GrowFrames = 15;
    const int ShrinkFrames = 30;

    /// The change of the particles' size in each frame.
    public float growStep = 2;
    public float shrinkStep = 1;

    float swell;

    protected override float ParticleSize => size + swell;

    protected override void OnEnable()
    {
        base.OnEnable();
        swell = 0;
        StartCoroutine(Pulse());
    }

    IEnumerator Pulse()
    {
        yield return TPWait.EndOfFrame;
        yield return TPWait.EndOfFrame;
        TPSoundBank.Play(TPSound.Pulse);
        for (int frame = 0; frame < GrowFrames + ShrinkFrames; frame++)
        {
            swell += frame < GrowFrames ? growStep : -shrinkStep;
            yield return TPWait.EndOfFrame;
        }
        enabled = false;
    }
}

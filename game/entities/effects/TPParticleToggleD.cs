using System.Collections;
using VexilEngine;

/// The flare's blast.
public class TPParticleToggleD : TPEffect
{
    const float Height = 10;

    public AudioClip clip;

    public void PlayAt(Vector3 point)
    {
        transform.position = point + Vector3.up * Height;
        this.Restart();
    }

    protected override IEnumerator Play()
    {
        yield return null;
        TPSoundBank.Play(clip);
        yield return EmitFor(0.3f);
        yield return new WaitForSeconds(0.5f);
    }
}

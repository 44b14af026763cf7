using System.Collections;
using VexilEngine;

/// The dome's field, for as long as the dome stands.
public class TPParticleToggleB : TPEffect
{
    /// Further effects that run with it.
    public Behaviour[] parts;
    public AudioClip clip;

    protected override IEnumerator Play()
    {
        TPSoundBank.Play(clip);
        parts.SetEnabled(true);
        yield return EmitFor(TPGameState.ShelterDuration);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        parts.SetEnabled(false);
    }
}

using VexilEngine;

/// A steady ray, with a companion effect that runs for as long as it does.
public class TPParticleEmitterG : TPParticleLine
{
    /// May be left empty.
    public Behaviour companion;

    protected override void OnEnable()
    {
        base.OnEnable();
        companion.SetEnabled(true);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        companion.SetEnabled(false);
    }
}

using VexilEngine;

/// A trembling column of light.
public class TPParticleEmitterE : TPParticleLine
{
    public TPParticleEmitterE()
    {
        count = 100;
        jitter = 1;
    }

    protected override Vector3 Direction => origin.up;
}

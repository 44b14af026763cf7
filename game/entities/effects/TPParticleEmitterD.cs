/// The walker's beam: a long, thick ray that trembles.
public class TPParticleEmitterD : TPParticleEmitterG
{
    public TPParticleEmitterD()
    {
        count = 100;
        size = 50;
        jitter = 1;
    }
}

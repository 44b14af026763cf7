using VexilEngine;

/// Draws a line with the particles of the emitter on its object: it emits them once and then holds each in its place.
public abstract class TPParticleLine : MonoBehaviour
{
    /// Seconds of life that every particle is given anew in each frame, so that none runs out.
    const float Energy = 2;

    /// The line runs from here along the forward axis.
    public Transform origin;
    public int count = 15;
    public float spacing = 10;
    public float size = 30;
    /// Each particle strays up to this far, sideways, in each frame.
    public float jitter;

    Particle[] particles;

    protected virtual Vector3 Direction => origin.forward;

    protected virtual float ParticleSize => size;

    protected virtual void OnPlaced(Vector3 position) { }

    protected virtual void OnEnable() => particles = null;

    protected virtual void OnDisable()
    {
        StopAllCoroutines();
        if (particleEmitter != null)
            particleEmitter.ClearParticles();
    }

    void LateUpdate() => LayOut();

    void LayOut()
    {
        particles = particles ?? particleEmitter.EmitAtOnce(count);
        Vector3 start = origin.position;
        Vector3 step = Direction * spacing;
        for (int i = 0; i < particles.Length; i++)
        {
            particles[i].size = ParticleSize;
            particles[i].energy = Energy;
            particles[i].position = start + step * i + (jitter > 0 ? TPGround.RandomOffset(jitter) : Vector3.zero);
            OnPlaced(particles[i].position);
        }
        particleEmitter.particles = particles;
    }
}

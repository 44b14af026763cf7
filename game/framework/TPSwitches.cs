using System.Collections;
using VexilEngine;

/// Switches the parts of an object on and off. A part that the level left out, or that has been destroyed with the
/// level, is skipped.
public static class TPSwitches
{
    public static void SetEnabled(this Behaviour behaviour, bool on)
    {
        if (behaviour != null)
            behaviour.enabled = on;
    }

    public static void SetEnabled(this Behaviour[] behaviours, bool on)
    {
        foreach (Behaviour behaviour in behaviours)
            behaviour.SetEnabled(on);
    }

    /// Runs an effect from its beginning, also when it is still playing.
    public static void Restart(this Behaviour effect)
    {
        effect.SetEnabled(false);
        effect.SetEnabled(true);
    }

    public static void SetShown(this Renderer renderer, bool shown)
    {
        if (renderer != null)
            renderer.enabled = shown;
    }

    public static void SetShown(this Renderer[] renderers, bool shown)
    {
        foreach (Renderer renderer in renderers)
            renderer.SetShown(shown);
    }

    public static void SetEmitting(this ParticleEmitter emitter, bool on)
    {
        if (emitter != null)
            emitter.emit = on;
    }

    public static void SetEmitting(this ParticleEmitter[] emitters, bool on)
    {
        foreach (ParticleEmitter emitter in emitters)
            emitter.SetEmitting(on);
    }

    /// Stops emitting and removes the particles that are still alive.
    public static void Extinguish(this ParticleEmitter[] emitters)
    {
        foreach (ParticleEmitter emitter in emitters)
        {
            if (emitter != null)
                emitter.ClearParticles();
        }
        emitters.SetEmitting(false);
    }

    /// Switches the steady emission off and gives a batch of particles for the caller to arrange and write back.
    public static Particle[] EmitAtOnce(this ParticleEmitter emitter, int count)
    {
        emitter.emit = false;
        emitter.Emit(count);
        return emitter.particles;
    }

    /// A coroutine that keeps the emitters on for some seconds.
    public static IEnumerator EmitFor(this ParticleEmitter[] emitters, float seconds)
    {
        emitters.SetEmitting(true);
        yield return new WaitForSeconds(seconds);
        emitters.SetEmitting(false);
    }

    // Each of these stops all other clips.
    public static void PlayLoop(this Animation animation, string clip) => Play(animation, clip, WrapMode.Loop);

    public static void PlayOnce(this Animation animation, string clip) => Play(animation, clip, WrapMode.Once);

    public static void Halt(this Animation animation)
    {
        if (animation != null)
            animation.Stop();
    }

    static void Play(Animation animation, string clip, WrapMode wrapMode)
    {
        animation.wrapMode = wrapMode;
        animation.Play(clip, PlayMode.StopAll);
    }
}

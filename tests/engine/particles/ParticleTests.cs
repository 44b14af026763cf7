using System.Collections;
using VexilEngine;

public class ParticleTests : ScriptTest
{
    private static ParticleEmitter CreateIdleEmitter()
    {
        var emitter = (ParticleEmitter)new GameObject("Sparks").AddComponent("EllipsoidParticleEmitter");
        emitter.emit = false;
        return emitter;
    }

    public void ParticlesWithEnergyComeBackAsTheyWereSet()
    {
        ParticleEmitter emitter = CreateIdleEmitter();
        var alive = new Particle
        {
            position = Vector3.up, rotation = 90, energy = 5, startEnergy = 2, color = Color.red,
        };
        emitter.particles = new[] { new Particle(), alive };

        Particle[] particles = emitter.particles;
        Check.Equal(1, particles.Length);
        Check.Near(Vector3.up, particles[0].position);
        Check.Near(90, particles[0].rotation);
        Check.Equal(5f, particles[0].startEnergy);
        Check.Equal(Color.red, particles[0].color);

        ExpectLog("You are assigning more than 16250 particles");
        emitter.particles = new Particle[20000];
        emitter.particles = null;
        Check.Equal(0, emitter.particles.Length);
    }

    public IEnumerator EmitUsesTheSizesAndTheAnimatorGrowsThem()
    {
        ParticleEmitter emitter = CreateIdleEmitter();
        emitter.gameObject.AddComponent<ParticleAnimator>().sizeGrow = 1;
        emitter.minSize = emitter.maxSize = 2;
        emitter.Emit(-1);
        emitter.Emit(3);
        Check.Equal(3, emitter.particles.Length);
        Check.Near(2, emitter.particles[0].size);

        emitter.minEmission = emitter.maxEmission = 400;
        emitter.emit = true;
        yield return Frames(50);
        Check.Near(4, emitter.particles[0].size, 0.15f);
        Check.Near(403, emitter.particles.Length, 10);
    }
}

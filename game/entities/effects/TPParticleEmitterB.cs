using System.Collections;
using VexilEngine;

/// The explosion of a charge: the stronger the charge, the larger and the higher. Its two emitters are children, the
/// fireball first and the glow second.
public class TPParticleEmitterB : TPEffect
{
    const float BaseSize = 20;
    const float SizePerPower = 4;
    const float FireballVariety = 10;

    int power;

    public void Explode(int chargePower)
    {
        power = chargePower;
        this.Restart();
    }

    protected override IEnumerator Play()
    {
        foreach (ParticleEmitter emitter in emitters)
        {
            emitter.minSize = emitter.maxSize = BaseSize + SizePerPower * power;
            emitter.transform.localPosition = Vector3.up * power;
        }
        emitters[0].maxSize += FireballVariety;
        return emitters.EmitFor(0.3f);
    }
}

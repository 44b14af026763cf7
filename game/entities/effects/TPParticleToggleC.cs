using System.Collections;

/// A short flash, as of a wisp or a rocket bursting.
public class TPParticleToggleC : TPEffect
{
    protected override IEnumerator Play() => emitters.EmitFor(0.3f);
}

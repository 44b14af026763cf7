using System.Collections;

/// A long burst that parks when it is over.
public class TPParticleToggleE : TPEffect
{
    protected virtual float Duration => 1.5f;

    protected override IEnumerator Play()
    {
        yield return EmitFor(Duration);
        transform.position = TPSceneObjects.EffectParkPosition;
    }
}

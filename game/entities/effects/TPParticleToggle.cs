using System.Collections;
using VexilEngine;

/// The puff that a defeated creature leaves on the ground: it swells and then dwindles.
public class TPParticleToggle : TPEffect
{
    protected override IEnumerator Play()
    {
        ParticleAnimator animator = emitters[0].GetComponent<ParticleAnimator>();
        animator.sizeGrow = 0.15f;
        emitters.SetEmitting(true);
        yield return new WaitForSeconds(0.4f);
        animator.sizeGrow = -0.25f;
        yield return new WaitForSeconds(0.6f);
    }
}

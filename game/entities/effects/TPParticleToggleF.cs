/// A somewhat shorter burst that parks when it is over.
public class TPParticleToggleF : TPParticleToggleE
{
    protected override float Duration => 1.2f;
}

using System.Collections;
using VexilEngine;

/// A wild bolt that veers as it flies and passes through everything but wardens. Under the dome it turns on the hero.
public class TPParticleEffect : TPShot
{
    const float TurnRate = 3;
    /// In units per second.
    const float ArmedSpeed = 150;

    bool armed;

    protected override Vector3 ParkPosition => new Vector3(-200, 300, 0);

    protected override Vector3 LongTrail => new Vector3(9, 1, 9);

    /// After a moment it slows down, and no longer turns.
    public IEnumerator Arm()
    {
        yield return new WaitForSeconds(DrawArmDelay());
        armed = true;
    }

    protected override void OnFired()
    {
        armed = false;
        lifeTime = TPStageProp.sheltering ? 3 : 1;
    }

    protected override void OnHit() { }

    /// One that a script has burst is not used again.
    protected override void OnBurnedOut() => Destroy(gameObject);

    protected override void Fly()
    {
        if (TPStageProp.sheltering && !armed)
            transform.TurnToward(TPStageDirector.target.position, TurnRate);
        // The world heading, taken as an offset in its own space, doubles every turn.
        transform.Translate(transform.forward * ((armed ? ArmedSpeed : TPGameState.speedTarget) * Time.deltaTime));
    }
}

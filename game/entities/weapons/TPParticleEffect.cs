using VexilEngine;

/// A wild bolt that veers as it flies and passes through everything but wardens. Under the dome it turns on the player.
public class TPParticleEffect : TPShot
{
    const float TurnRate = 3;

    protected override Vector3 ParkPosition => new Vector3(-200, 300, 0);

    protected override Vector3 LongTrail => new Vector3(9, 1, 9);

    protected override void OnFired() => lifeTime = TPStageProp.sheltering ? 3 : 1;

    protected override void OnHit() { }

    protected override void Fly()
    {
        if (TPStageProp.sheltering)
            transform.TurnToward(TPStageDirector.target.position, TurnRate);
        // The world heading, taken as an offset in its own space, doubles every turn.
        transform.Translate(transform.forward * (TPGameState.speedTarget * Time.deltaTime));
    }
}

using VexilEngine;

/// The bolt of a turret or of the skimmer. Fired while the dome stands, it soon bends toward it.
public class TPParticleEffectB : TPShot
{
    /// The game time from which it homes.
    float armedAt;
    float turnRate;

    protected override Vector3 ParkPosition => new Vector3(-100, 300, 0);

    protected override Vector3 LongTrail => new Vector3(15, 1, 24);

    protected override void OnFired()
    {
        lifeTime = TPStageProp.sheltering ? 3 : 1;
        armedAt = TPStageProp.sheltering ? Time.time + DrawArmDelay() : float.MaxValue;
        turnRate = Random.Range(4f, 7f);
    }

    protected override void Fly()
    {
        if (TPStageProp.sheltering && Time.time >= armedAt)
            transform.TurnToward(TPGameState.shelterCentre, turnRate);
        transform.Advance(TPGameState.speedTarget);
    }
}

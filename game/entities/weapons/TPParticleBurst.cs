using System.Collections;
using VexilEngine;

/// The hero's bullet. While the dome stands, it curls toward it and lives longer.
public class TPParticleBurst : TPShot
{
    // In units per second.
    const float FiredSpeed = 250;
    const float ArmedGain = 80;

    enum Flight
    {
        Straight,
        HomeOnGathering,
        /// The dome has gone: it drifts on as it was fired, turning away from the hero.
        SteerAway,
    }

    Flight flight;
    bool boosted;
    float turnRate;
    Vector3 direction;

    protected override Vector3 ParkPosition => new Vector3(-100, 300, 0);

    protected override Vector3 LongTrail => new Vector3(9, 1, 15);

    float Speed => FiredSpeed + (boosted ? ArmedGain : 0);

    /// After a moment it speeds up.
    public IEnumerator Arm()
    {
        yield return new WaitForSeconds(DrawArmDelay());
        boosted = true;
    }

    protected override void OnFired()
    {
        boosted = false;
        flight = Flight.Straight;
        lifeTime = TPStageProp.sheltering ? 2 : 1;
        direction = transform.forward;
    }

    protected override void OnDeflected()
    {
        turnRate = 0;
        direction = transform.forward;
    }

    protected override void Fly()
    {
        WatchDome();
        if (flight == Flight.SteerAway)
        {
            transform.TurnToward(2 * transform.position - TPGameState.heroTransform.position, turnRate);
            transform.position += direction * (Speed * Time.deltaTime);
            return;
        }
        if (flight == Flight.HomeOnGathering)
            transform.TurnToward(TPGameState.shelterCentre, turnRate);
        transform.Advance(Speed);
    }

    void WatchDome()
    {
        if (TPStageProp.sheltering && flight == Flight.Straight)
        {
            flight = Flight.HomeOnGathering;
            turnRate = Random.Range(1f, 7f);
        }
        else if (!TPStageProp.sheltering && flight == Flight.HomeOnGathering)
        {
            flight = Flight.SteerAway;
        }
    }
}

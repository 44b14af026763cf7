using System.Collections;
using VexilEngine;

/// The skimmer's driver: an invisible point that the move pad steers and that the skimmer swings after, banking into
/// turns. The gun fires for as long as it moves.
public class TPCameraFollower : TPActor
{
    public const float RestingTurnRate = 3.5f;

    /// The share of its distance to the driver that the skimmer makes up per second.
    const float CatchUpRate = 2.2f;
    const float BankPerDegree = 0.25f;

    /// A turn rate: the share of the angle to the driver's heading that it makes up per second. Boosting changes it.
    public static float followDistance = RestingTurnRate;

    /// The skimmer's shadow.
    public Transform marker;

    bool cooling;

    void Update()
    {
        Transform skimmer = TPGameState.counterItemA.transform;
        if (!TPGameState.counterAHitActive)
        {
            Drive();
            skimmer.rotation = Quaternion.Slerp(skimmer.rotation, cachedTransform.rotation,
                                                Time.deltaTime * followDistance);
            Vector3 place = Vector3.Lerp(skimmer.position.OnGround(), cachedTransform.position.OnGround(),
                                         Time.deltaTime * CatchUpRate);
            skimmer.position = TPCameraZoom.InsideStage(place);
        }
        TPCameraZoom.Follow(skimmer, cachedTransform);
        marker.PlaceUnder(skimmer.position);
        marker.Face(skimmer.forward.OnGround());
    }

    void Drive()
    {
        Vector3 direction = TPGameState.padADirection;
        float heading = Vector3.Angle(direction, Vector3.forward) * (direction.x < 0 ? -1 : 1);
        bool moving = TPGameState.padAActive || TPCounterItemA.boostActive;
        if (moving)
            cachedTransform.Advance(TPGameState.speed);
        cachedTransform.eulerAngles = new Vector3(0, heading, moving ? heading * BankPerDegree : 0);
        if (moving && !cooling)
            StartCode(Shoot);
    }

    IEnumerator Shoot(TPCode code)
    {
        cooling = true;
        TPSoundBank.Play(TPSound.SkimmerShot);
        TPStageObjects.FireFromGunPoint();
        yield return code.Wait(TPGameState.FollowCooldown);
        cooling = false;
    }
}

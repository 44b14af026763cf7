using System.Collections;
using VexilEngine;

public enum TPSkimmerMotion
{
    Cruise,
    Hit,
    BoostStart,
    BoostEnd,
}

/// The skimmer: fast, with a gun that fires by itself and a boost that turns it into a ram. It trails behind a driver,
/// an invisible object that the pad steers; see `TPCameraFollower`.
public class TPCounterItemA : TPCounterItem
{
    const int PulseSteps = 5;

    /// The boost button is held and the boost gauge is draining.
    public static bool boostActive;

    public TPCameraFollower driver;
    /// On while the move pad is held.
    public ParticleEmitter buttonEmitter;
    /// The boost's flames and the glow of its recharge, which the HUD lights.
    public ParticleEmitter[] boostEmitters;
    public ParticleEmitter[] refillEmitters;
    /// The ring that flashes around it at each hit.
    public Renderer pulseRenderer;

    /// Seconds that the last push lasted. A charging gulper stalls it no longer than that.
    float pushDuration = 0.3f;

    /// The hit points it takes from a creature it runs into.
    public static int RamDamage => boostActive ? 6 : 3;

    protected override TPCounterMode Mode => TPCounterMode.Skimmer;
    protected override TPSavedObject Saved => TPSavedObject.Skimmer;
    protected override Vector3 ParkPosition => new Vector3(100, -800, 0);
    protected override TPHudLayout Layout => TPHudLayout.Skimmer;

    protected override int Hull
    {
        get { return TPGameState.counterA; }
        set
        {
            TPGameState.counterA = value;
            TPHud.UpdateCounterAGauge();
        }
    }

    /// Puts back everything that a boost changes.
    public static void ResetBoost()
    {
        boostActive = false;
        TPGameState.speed = TPGameState.SkimmerSpeed;
        TPGameState.speedTarget = TPGameState.BoltSpeed;
        TPGameState.blastKnockDistance = TPGameState.SkimmerSpeed / 3f;
        TPCameraFollower.followDistance = TPCameraFollower.RestingTurnRate;
    }

    public void PlayBodyAnimation(TPSkimmerMotion motion)
    {
        if (Engaged)
            StartCoroutine(BodyAnimation(motion));
    }

    /// Brings the driver back to where the skimmer is.
    public void RecallDriver() => driver.transform.position = cachedTransform.position;

    public override void Park()
    {
        base.Park();
        RecallDriver();
    }

    protected override void SetControls(bool on)
    {
        driver.enabled = GetComponent<TPStageActor>().enabled = on;
        RecallDriver();
        ResetBoost();
        if (on)
        {
            driver.transform.rotation = cachedTransform.rotation;
            PlayBodyAnimation(TPSkimmerMotion.Cruise);
            StartCoroutine(nameof(SurvivalReport));
            return;
        }
        StopCoroutine(nameof(SurvivalReport));
        boostEmitters.SetEmitting(false);
        buttonEmitter.SetEmitting(false);
    }

    protected override void Refuel()
    {
        Hull = TPGameState.VehicleGaugeMax;
        TPGameState.boostCharge = TPGameState.VehicleGaugeMax;
    }

    protected override void OnJolted() => RecallDriver();

    /// While boosting it shrugs most things off.
    protected override void TakeHit(Collider other)
    {
        Vector3 heading = other.transform.forward;
        bool boosting = boostActive;
        switch (other.Tag())
        {
            case TPTag.Mite:
                Flinch(boosting ? 1 : 3, 0.1f);
                break;
            case TPTag.Hive:
                Flinch(boosting ? 7 : 9, 0.2f);
                break;
            case TPTag.Wisp:
                Flinch(boosting ? 16 : 19, 0.3f);
                if (!boosting)
                    Shove(heading, 25, 0.3f);
                break;
            case TPTag.Gulper:
                if (TPEnemy2.IsCharging(other))
                    Flinch(9, Mathf.Min(0.3f, pushDuration));
                else if (Flinch(11, 0.3f))
                    Shove(heading, 60, 0.8f);
                break;
            case TPTag.Spire:
                if (Flinch(boosting ? 10 : 11, 0.5f))
                    TPCameraZoom.ShakeFieldOfView();
                Shove(-cachedTransform.forward, boosting ? 120 : 60, boosting ? 0.3f : 0.15f);
                break;
        }
    }

    void Update() => buttonEmitter.SetEmitting(Engaged && TPGameState.padAActive);

    /// False when the hit has wrecked it.
    bool Flinch(int damage, float stallTime)
    {
        StopCoroutine(nameof(Pulse));
        StartCoroutine(nameof(Pulse));
        if (!boostActive)
        {
            StartCoroutine(Reel(HitFlash(stallTime)));
            PlayBodyAnimation(TPSkimmerMotion.Hit);
        }
        return Survives(damage);
    }

    void Shove(Vector3 direction, float distance, float seconds)
    {
        pushDuration = seconds;
        Push(direction, distance, seconds);
    }

    /// It stalls after a hit.
    static IEnumerator HitFlash(float seconds)
    {
        yield return new WaitForSeconds(seconds);
    }

    IEnumerator Pulse()
    {
        pulseRenderer.enabled = true;
        for (int step = 1; step <= PulseSteps; step++)
        {
            pulseRenderer.transform.localScale = new Vector3(1.1f, 2.5f, 0.5f * step);
            yield return new WaitForSeconds(0.04f);
        }
        pulseRenderer.enabled = false;
    }

    IEnumerator BodyAnimation(TPSkimmerMotion motion)
    {
        if (motion == TPSkimmerMotion.Hit)
        {
            bodyAnimation.PlayOnce(TPClips.Hit);
            yield return new WaitForSeconds(0.5f);
        }
        else if (motion != TPSkimmerMotion.Cruise)
        {
            yield return TPWait.EndOfFrame;
            bodyAnimation.PlayOnce(motion == TPSkimmerMotion.BoostStart ? TPClips.BoostStart : TPClips.BoostEnd);
            yield return null;
        }
        bodyAnimation.PlayLoop(boostActive ? TPClips.Boost : TPClips.Cruise);
    }

    IEnumerator SurvivalReport()
    {
        yield return new WaitForSeconds(TPScoreReporter.LongRideTime);
        if (TPGameState.playing)
            TPScoreReporter.Report(TPAchievement.LongRide);
    }
}

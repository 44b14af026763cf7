using System.Collections;
using VexilEngine;

/// The walker: slow and sturdy, it treads on what is in its way and carries the beam.
public class TPCounterItemB : TPCounterItem
{
    /// A charging gulper sends it spinning through these angles.
    static readonly float[] SpinAngles = { 179, 359, 179, 359 };
    const float SpinStepTime = 0.2f;

    /// Its exhaust while it stands, and while the move pad is held.
    public ParticleEmitter normalEmitter;
    public ParticleEmitter buttonEmitter;

    /// Of the last push. A spire repeats it.
    float pushDistance = 25;
    float pushDuration = 0.6f;

    protected override TPCounterMode Mode => TPCounterMode.Walker;
    protected override TPSavedObject Saved => TPSavedObject.Walker;
    protected override Vector3 ParkPosition => new Vector3(0, -800, 0);
    protected override TPHudLayout Layout => TPHudLayout.Walker;

    protected override int Hull
    {
        get { return TPGameState.counterB; }
        set
        {
            TPGameState.counterB = value;
            TPHud.UpdateCounterBGauge();
        }
    }

    TPParticleBox Beam => GetComponent<TPParticleBox>();

    protected override void SetControls(bool on) => GetComponent<TPFollower>().enabled = Beam.enabled = on;

    protected override void Refuel() => Hull = TPGameState.beamCharge = TPGameState.VehicleGaugeMax;

    protected override void TakeHit(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Mite:
                Survives(3);
                break;
            case TPTag.Hive:
                Survives(5);
                break;
            case TPTag.Wisp:
                Survives(10);
                Shove(other, 25, 0.6f);
                break;
            case TPTag.Gulper:
                bool charging = TPEnemy2.IsCharging(other);
                if (Survives(charging ? 25 : 10) && charging)
                {
                    Shove(other, 60, 0.8f);
                    StartCode(SpinProgram);
                }
                break;
            case TPTag.Spire:
                bool defenceless = Beam.refilling;
                if (!Survives(40) && defenceless)
                    TPScoreReporter.Report(TPAchievement.LastStand);
                Shove(other, pushDistance, pushDuration);
                break;
        }
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        normalEmitter.SetEmitting(false);
        buttonEmitter.SetEmitting(false);
    }

    void Update()
    {
        bool walking = Engaged && TPGameState.padAActive;
        normalEmitter.SetEmitting(!walking);
        buttonEmitter.SetEmitting(walking);
    }

    void Shove(Collider other, float distance, float seconds)
    {
        pushDistance = distance;
        pushDuration = seconds;
        Push(other.transform.forward, distance, seconds);
    }

    static IEnumerator SpinProgram(TPCode code)
    {
        code.GetLocalRotation();
        foreach (float angle in SpinAngles)
            yield return code.RotateBy(Vector3.up, angle, SpinStepTime);
    }
}

using System.Collections;
using VexilEngine;

/// The wisp that a hive releases: it rises, homes in on the hero, and bursts on whatever it meets or after five
/// seconds.
public class TPWanderer : TPMissile
{
    /// Farther from its target than this it is out of sight, and simply flies straight at it.
    const float SteeringRange = 180;
    const float LowestHeight = 3;
    const float AimHeight = 12;
    const float TurnRate = 2.2f;
    const int FramesBetweenChecks = 3;
    static readonly Vector3 PulseStep = new Vector3(0.6f, 0.6f, 0.3f);

    bool steering;
    bool inRange;
    float speed;
    float turnRate;
    Vector3 targetOffset;

    protected override string ModelName => TPObjectNames.Wisp;

    protected override Vector3 ParkPosition => new Vector3(-200, 200, -300);

    public void Release(Vector3 position)
    {
        transform.position = position;
        enabled = true;
    }

    /// The flare has gone off.
    public void ForceReset()
    {
        if (inRange)
            Vanish();
    }

    /// Tumbles backward and then flies on.
    public void React()
    {
        if (!inRange)
            return;
        StartCode(RecoilProgram);
        StartCode(FlipProgram);
    }

    protected override void OnLaunch()
    {
        inRange = true;
        steering = false;
        turnRate = TurnRate + Random.Range(-1.5f, 3f);
        speed = TPFrontEndMenu.gameMode.Choose(58, 62, 76) + Random.Range(5, 21);
        targetOffset = new Vector3(Random.Range(-15, 15), AimHeight, Random.Range(-15, 15));
        cachedTransform.rotation = NoseUp;
        StartCode(EnterProgram);
        StartCode(LifetimeProgram);
    }

    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Neutral:
                break;
            case TPTag.Shelter:
                StartCode(code => DrawnToDome(code, 40, 3));
                break;
            case TPTag.Gulper:
                Vector3 direction = other.transform.forward.OnGround();
                if (other.gameObject.layer == TPLayers.ChargingGulper)
                    StartCode(code => KnockProgram(code, direction));
                break;
            default:
                Vanish();
                break;
        }
    }

    void Update()
    {
        if (!steering)
            return;
        if (inRange)
            cachedTransform.TurnToward(TPStageDirector.target.position + targetOffset, turnRate);
        cachedTransform.Advance(speed);
        CastShadow();
    }

    void Vanish() => Burst(cachedTransform.forward);

    IEnumerator EnterProgram(TPCode code)
    {
        yield return code.StartHere();
        yield return code.MoveByEaseOut(Vector3.up * 50, 1);
        steering = true;
        StartCoroutine(RangeCheck());
    }

    /// It throbs for its last two seconds.
    IEnumerator LifetimeProgram(TPCode code)
    {
        yield return code.Wait(3);
        StartCoroutine(Pulse());
        yield return code.Wait(2);
        Vanish();
    }

    IEnumerator Pulse()
    {
        for (int step = 0; step < 18; step++)
        {
            cachedTransform.localScale += step % 2 == 0 ? PulseStep : -PulseStep;
            yield return new WaitForSeconds(0.1f);
        }
    }

    IEnumerator RangeCheck()
    {
        while (cachedTransform.position.y > LowestHeight)
        {
            inRange = DistanceTo(TPStageDirector.target.position) < SteeringRange;
            if (!inRange)
                cachedTransform.LookAt(TPStageDirector.target);
            for (int frame = 0; frame < FramesBetweenChecks; frame++)
                yield return null;
        }
        Vanish();
    }

    IEnumerator KnockProgram(TPCode code, Vector3 direction)
    {
        steering = false;
        yield return code.StartHere();
        yield return code.MoveByEaseOut(direction * Random.Range(25, 45), 1);
        Vanish();
    }

    IEnumerator RecoilProgram(TPCode code)
    {
        steering = false;
        yield return code.StartHere();
        Vector3 recoil = -cachedTransform.forward.OnGround() * TPGameState.blastKnockDistance;
        yield return code.MoveByEaseOut(recoil, TPGameState.BlastKnockTime);
        steering = true;
    }

    /// Two, three or four half turns, in the time the recoil takes.
    IEnumerator FlipProgram(TPCode code)
    {
        int turns = Random.Range(2, 5);
        for (int turn = 0; turn < turns; turn++)
            yield return code.RotateBy(Vector3.left, 179, TPGameState.BlastKnockTime / turns);
    }
}

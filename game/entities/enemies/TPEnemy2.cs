using System.Collections;
using VexilEngine;

/// The gulper, which eats mites, grows, and answers a hit by charging. While it charges, hits cost it nothing but
/// add up until they break the charge.
public class TPEnemy2 : TPRoamingEnemy
{
    const int LargestSize = 10;
    /// Each step of size adds this to its scale and takes `HastePerSize` seconds off the wind-up and the dash.
    const float ScalePerSize = 0.1f;
    const float HastePerSize = 0.03f;
    const float WindUpTime = 0.6f;
    const float DashTime = 1.2f;
    const float DashDelayWhenSlowed = 0.6f;
    const float DashDistance = 150;
    const float AimRate = 10;
    const float MealTime = 1;
    const float ChargePause = 0.5f;
    const string SizeKey = "Extra";
    static readonly Vector2 CallOutBeside = new Vector2(-10, 10);

    /// On during a charge.
    public ParticleEmitter chargeEmitter;

    int size;
    bool eating;
    bool charging;
    bool aiming;
    bool slowed;
    /// What the hits taken during this charge add up to.
    int struggle;

    public override TPEnemyKind Kind => TPEnemyKind.Gulper;

    public int Size
    {
        get { return size; }
        private set
        {
            size = Mathf.Max(0, value);
            cachedTransform.localScale = Vector3.one * (1 + ScalePerSize * size);
        }
    }

    protected override int MostHitPoints => Kind.StartHitPoints + LargestSize;

    public static bool IsCharging(Collider gulper) => gulper.gameObject.layer == TPLayers.ChargingGulper;

    /// Each step brings one hit point.
    public void Grow(int steps)
    {
        Size += steps;
        HitPoints += steps;
    }

    public override void Save(TPSavedObject saved)
    {
        base.Save(saved);
        saved[SizeKey] = Size;
    }

    public override void Restore(TPSavedObject saved)
    {
        base.Restore(saved);
        Size = Mathf.Min(saved[SizeKey], LargestSize);
    }

    protected override void OnSpawn()
    {
        base.OnSpawn();
        Size = 0;
        eating = slowed = false;
        EndCharge();
    }

    protected override void Update()
    {
        base.Update();
        if (aiming)
            cachedTransform.TurnToward(TPStageDirector.target.position, AimRate);
    }

    protected override void OnContact(Collider other)
    {
        if (other.Tag() == TPTag.Beam)
            EnterBeam();
        if (charging)
            Struggle(other.Tag());
        else
            React(other);
    }

    protected override void Burn()
    {
        TPSoundBank.Play(TPSound.GulperHit);
        if (charging)
            struggle += 2;
        SurvivesShrinking(TPGameState.FireDamage, 1);
    }

    protected override void SetSlowed(bool on)
    {
        base.SetSlowed(on);
        slowed = on;
    }

    /// So large a creature is always seen to fall.
    protected override void OnDefeat()
    {
        EndCharge();
        Collapse();
        TPSoundBank.Play(TPSound.GulperDefeat);
        StartCoroutine(DefeatSequence());
    }

    protected override IEnumerator DefeatSequence()
    {
        anim.PlayOnce(TPClips.Defeat);
        StartCoroutine(SkidAndBurst());
        yield return new WaitForSeconds(1.5f);
        AwardScore();
        Retire();
    }

    protected override IEnumerator ShoveProgram(TPCode code)
    {
        yield return code.StartHere();
        yield return code.MoveTo(cachedTransform.position, 0.1f);
        yield return code.MoveBy(Backward * Kind.shoveDistance, ShoveTime);
    }

    void React(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Bullet:
                TakeShot(TPGameState.HitDamage);
                break;
            case TPTag.Rocket:
                TakeShot(TPGameState.HeavyDamage);
                break;
            case TPTag.Beam:
                Charge();
                break;
            case TPTag.Charge:
                if (Survives(PowerOf(other)))
                    StartCoroutine(Knockback());
                break;
            case TPTag.Crush:
                SurvivesShrinking(TPGameState.CrushDamage, 1);
                break;
            case TPTag.Mite:
                if (Size < LargestSize && !eating)
                    StartCoroutine(EatItem(other.transform));
                break;
            case TPTag.Shelter:
                StartCode(SlowProgram);
                break;
            case TPTag.Walker:
                MeetWalker();
                break;
            case TPTag.Skimmer:
                if (TPGameState.counterEngaged && SurvivesShrinking(TPCounterItemA.RamDamage, 1) &&
                    TPGameState.padAActive)
                    StartCode(BlastProgram);
                break;
        }
    }

    bool SurvivesShrinking(int damage, int steps)
    {
        Size -= steps;
        return Survives(damage);
    }

    void TakeShot(int damage)
    {
        TPSoundBank.Play(TPSound.GulperHit);
        if (SurvivesShrinking(damage, damage))
            Charge();
    }

    void Charge()
    {
        if (!eating)
            StartCode(ChargeProgram);
    }

    static int StruggleFor(TPTag tag)
    {
        switch (tag)
        {
            case TPTag.Bullet: return 1;
            case TPTag.Charge: return 3;
            case TPTag.Walker: return 3;
            case TPTag.Rocket: return 6;
            case TPTag.Skimmer: return !TPGameState.counterEngaged ? 0 : TPCounterItemA.boostActive ? 10 : 3;
            default: return 0;
        }
    }

    void Struggle(TPTag tag)
    {
        struggle += StruggleFor(tag);
        if (struggle < (Size + 4) * 2)
            return;
        Interrupt();
        SetSlowed(false);
        Size--;
        EndCharge();
        Walk();
    }

    void EndCharge()
    {
        charging = aiming = false;
        chargeEmitter.SetEmitting(false);
        gameObject.layer = TPLayers.WalkingGulper;
    }

    IEnumerator ChargeProgram(TPCode code)
    {
        float dashTime = DashTime + (slowed ? DashDelayWhenSlowed : 0) - HastePerSize * Size;
        charging = true;
        Hold();
        struggle = 0;
        chargeEmitter.SetEmitting(true);
        gameObject.layer = TPLayers.ChargingGulper;
        yield return code.StartHere();

        TPSoundBank.Play(TPSound.GulperWindUp);
        anim.PlayLoop(TPClips.Charge);
        cachedTransform.LookAt(TPStageDirector.target);
        aiming = true;
        yield return code.Wait(WindUpTime - HastePerSize * Size);

        TPSoundBank.Play(TPSound.GulperDash);
        aiming = false;
        yield return code.MoveByEaseIn(-Backward * DashDistance, dashTime);

        EndCharge();
        LetGo();
        if (TPStageProp.sheltering)
            StartCode(SlowProgram);
    }

    /// Swallows a mite.
    IEnumerator EatItem(Transform food)
    {
        eating = true;
        Hold();
        // A mite out of view is gone at once, and parked high above the stage.
        cachedTransform.Face((food.position - cachedTransform.position).OnGround());
        anim.PlayLoop(TPClips.Eat);
        TPSoundBank.Play(TPSound.GulperEat);
        StartCoroutine(ScreenFlash(CallOutBeside));
        Grow(1);
        yield return new WaitForSeconds(MealTime);
        LetGo();
        eating = false;
    }

    IEnumerator Knockback()
    {
        Hold();
        yield return new WaitForSeconds(ChargePause);
        LetGo();
    }

    IEnumerator SkidAndBurst()
    {
        yield return StartCoroutine(DefeatSlide(5 * cachedTransform.localScale.x, 0.05f));
        TPSceneObjects.SpawnGroundBurstB(shadow.position);
    }
}

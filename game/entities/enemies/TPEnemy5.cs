using System.Collections;
using VexilEngine;

/// The warden, which guards a spire: it chases the hero while he is near its post and walks back when he leaves.
/// Bullets glance off it and only make it reel now and then. Its two movers, on the same object, do the walking.
public class TPEnemy5 : TPEnemy
{
    /// It chases within this distance of its post, and counts as home within `HomeRadius`.
    const float GuardRadius = 200;
    const float HomeRadius = 30;
    const int FramesBetweenLooks = 3;
    const int BulletsPerRecoil = 7;
    const int RocketDamage = 4;
    const float NudgeDistance = 15;
    const float FallTime = 2;
    const float LeaveEffectSpread = 10;
    const float LeaveEffectInterval = 0.2f;

    /// Children that go off one after another when it fizzles out with its spire.
    public Behaviour[] leaveEffects;

    TPLookMover chaser;
    TPLookMoverB returner;
    /// Bullets that it still shrugs off.
    int hitCounter;

    public override TPEnemyKind Kind => TPEnemyKind.Warden;

    /// Its post, which belongs to its spire.
    public Transform home { get; set; }

    /// Cleared while it reels; the movers wait for it.
    public bool ready { get; private set; }

    public void PlayWalk() => anim.PlayLoop(TPClips.Walk);

    public void PlayHalt() => anim.PlayOnce(TPClips.Hit);

    protected override void Awake()
    {
        base.Awake();
        chaser = GetComponent<TPLookMover>();
        returner = GetComponent<TPLookMoverB>();
    }

    protected override void OnSpawn()
    {
        hitCounter = BulletsPerRecoil;
        ready = true;
        PlayHalt();
        StartCoroutine(GuardLoop());
    }

    /// A warden that is switched off in play while it still stands has lost its spire, and leaves without points.
    protected override void OnDisable()
    {
        base.OnDisable();
        SetMovers(false, false);
        if (part == null || TPGameState.savingGame || !TPGameState.playing || !gameObject.active)
            return;
        LeavePlay();
        StartCoroutine(LeaveSequence());
        StartCoroutine(LeaveEffects());
        StartCoroutine(ScreenFlash(CallOutAbove));
    }

    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Bullet:
                ShrugOff();
                break;
            case TPTag.Charge:
                TakeBlow(PowerOf(other));
                break;
            case TPTag.Rocket:
                TakeBlow(RocketDamage);
                break;
            default:
                base.OnContact(other);
                break;
        }
    }

    protected override void OnDefeat()
    {
        SetMovers(false, false);
        StartCoroutine(GuardDefeatSequence());
    }

    /// The mites' chance, whatever the drop limit.
    protected override void DropItems(Vector3 position)
    {
        TPItemDrops.DropItem(position, TPGameState.tuning.mites.dropChance);
    }

    protected override IEnumerator RecoilProgram(TPCode code) => Reeling(base.RecoilProgram(code));

    protected override IEnumerator ShoveProgram(TPCode code) => Reeling(base.ShoveProgram(code));

    void SetMovers(bool chase, bool goHome)
    {
        chaser.SetEnabled(chase);
        returner.SetEnabled(goHome);
    }

    void ShrugOff()
    {
        if (hitCounter > 0)
        {
            hitCounter--;
            TPSoundBank.Play(TPSound.WardenHit);
        }
        else if (ready)
        {
            StartCode(BigRecoilProgram);
        }
    }

    void TakeBlow(int damage)
    {
        if (Survives(damage))
            StartCode(NudgeProgram);
    }

    IEnumerator NudgeProgram(TPCode code) => Reeling(Pushed(code, NudgeDistance, RecoilTime));

    IEnumerator BigRecoilProgram(TPCode code)
    {
        yield return StartCoroutine(Reeling(Thrown(code, HeavyRecoilDistance, HeavyRecoilTime)));
        hitCounter = BulletsPerRecoil;
    }

    IEnumerator Reeling(IEnumerator move)
    {
        ready = false;
        PlayHalt();
        yield return StartCoroutine(move);
        ready = true;
        if (!defeated)
            PlayWalk();
    }

    IEnumerator GuardLoop()
    {
        while (true)
        {
            for (int frame = 0; frame < FramesBetweenLooks; frame++)
                yield return null;
            if (defeated)
                yield break;
            bool chase = Vector3.Distance(TPStageDirector.target.position, home.position) <= GuardRadius;
            bool goHome = !chase && DistanceTo(home.position) >= HomeRadius;
            SetMovers(chase, goHome);
            if (!chase && !goHome)
                anim.Stop();
        }
    }

    IEnumerator GuardDefeatSequence()
    {
        anim.PlayOnce(TPClips.Defeat);
        Debug.Log("A warden falls");
        StartCoroutine(Topple());
        yield return new WaitForSeconds(FallTime);
        AwardScore();
        Retire();
    }

    IEnumerator LeaveSequence()
    {
        anim.PlayOnce(TPClips.Defeat);
        yield return new WaitForSeconds(FallTime);
        Retire();
    }

    IEnumerator LeaveEffects()
    {
        foreach (Behaviour effect in leaveEffects)
        {
            effect.transform.localPosition = TPGround.RandomOffset(LeaveEffectSpread);
            effect.enabled = true;
            TPSoundBank.Play(TPSound.Spark);
            yield return new WaitForSeconds(LeaveEffectInterval);
        }
    }
}

using System.Collections;
using VexilEngine;

/// Something that stands on the stage and drains the beacon in bursts. Destroying it gives back part of what it took;
/// if it finds the gauge empty, the game is over.
public abstract class TPGaugeDrainer : TPActor
{
    const int Points = 80;
    const int WalkerDamage = 20;
    const int SkimmerDamage = 6;
    const int BoostedSkimmerDamage = 8;
    /// Seconds for each point drained, and for each point given back.
    const float DrainStepTime = 0.4f;
    const float RefundStepTime = 0.1f;
    const float NoticeTime = 2.5f;

    /// On while the beam touches it.
    public ParticleEmitter[] burnEmitters;

    /// Contacts are ignored while this is set: from its destruction until it next stands.
    protected bool captured = true;
    /// Gauge points it has taken.
    protected int drained;

    public int HitPoints { get; set; }

    /// Gauge points that it has yet to give back, once it is destroyed.
    public int Owed { get; private set; }

    protected abstract int StartHitPoints { get; }

    /// In seconds: before each burst, and after it.
    protected virtual float DrainDelay => 1;
    protected virtual float DrainPause => 7;

    protected virtual int DrainSteps => TPGameState.tuning.drainSteps;

    protected virtual float Refund => drained / 1.5f;

    /// Its destruction as the player sees it, with the refund. It is switched off afterwards.
    protected abstract IEnumerator Capture();

    protected override void OnEnable()
    {
        base.OnEnable();
        HitPoints = StartHitPoints;
        captured = false;
        drained = 0;
        StartCoroutine(nameof(Drain));
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        captured = true;
        Owed = 0;
        StopAllCoroutines();
        burnEmitters.SetEmitting(false);
    }

    protected virtual void OnTriggerEnter(Collider other)
    {
        if (captured)
            return;
        if (other.Tag() == TPTag.Beam)
        {
            StopBurning();
            StartCoroutine(nameof(ContactDamage));
            return;
        }
        int damage = DamageFrom(other.Tag());
        if (damage == 0)
            return;
        TPSoundBank.Play(TPSound.SpireHit);
        TakeDamage(damage);
    }

    void OnTriggerExit(Collider other)
    {
        if (other.Tag() == TPTag.Beam)
            StopBurning();
    }

    protected virtual void TakeDamage(int damage)
    {
        HitPoints -= damage;
        if (HitPoints > 0)
            return;
        TPSceneSetup.AddScore(Points);
        TPHud.ShowScore();
        BeginCapture();
    }

    protected void BeginCapture()
    {
        captured = true;
        Owed = (int)System.Math.Ceiling(Refund);
        StopCoroutine(nameof(Drain));
        StopBurning();
        StartCoroutine(CaptureAndRest());
    }

    protected IEnumerator Refill()
    {
        TPPlayer.FlashGauge(Owed * RefundStepTime);
        while (Owed > 0)
        {
            Owed--;
            TPPlayer.ChangeGauge(1);
            yield return new WaitForSeconds(RefundStepTime);
        }
        TPGameState.CheckGaugeWarnings();
    }

    protected IEnumerator Drain()
    {
        while (true)
        {
            yield return new WaitForSeconds(DrainDelay);
            for (int step = 0; step < DrainSteps; step++)
            {
                DrainOnePoint();
                yield return new WaitForSeconds(DrainStepTime);
            }
            CheckNotices();
            yield return new WaitForSeconds(DrainPause);
        }
    }

    protected IEnumerator ContactDamage()
    {
        burnEmitters.SetEmitting(true);
        while (!captured)
        {
            TPSoundBank.Play(TPSound.SpireHit);
            yield return new WaitForSeconds(TPGameState.FireInterval);
            TakeDamage(TPGameState.FireDamage);
        }
    }

    static int DamageFrom(TPTag tag)
    {
        if (tag.IsShot())
            return TPGameState.HitDamage;
        if (tag == TPTag.Rocket)
            return TPGameState.HeavyDamage;
        if (!TPGameState.counterEngaged)
            return 0;
        if (tag == TPTag.Skimmer)
            return TPCounterItemA.boostActive ? BoostedSkimmerDamage : SkimmerDamage;
        return tag == TPTag.Walker ? WalkerDamage : 0;
    }

    static void CheckNotices()
    {
        WarnOnce(0, 30, 54, TPNotice.GaugeHalf);
        WarnOnce(1, 15, 25, TPNotice.GaugeLow);
        WarnOnce(2, 1, 12, TPNotice.GaugeCritical);
    }

    static void WarnOnce(int level, float above, float upTo, TPNotice notice)
    {
        if (TPGameState.gaugeNotices[level] && TPGameState.gauge > above && TPGameState.gauge <= upTo)
            TPGameState.gaugeNotices[level] = !TPHud.StartNotice(notice, NoticeTime);
    }

    void DrainOnePoint()
    {
        if (!TPGameState.playing || TPInGameMenu.tutorialMode)
            return;
        if (TPGameState.gauge <= 0)
        {
            TPPlayer.instance.EndGameByGauge();
            return;
        }
        drained++;
        TPPlayer.ChangeGauge(-1);
    }

    void StopBurning()
    {
        StopCoroutine(nameof(ContactDamage));
        burnEmitters.SetEmitting(false);
    }

    IEnumerator CaptureAndRest()
    {
        yield return StartCoroutine(Capture());
        enabled = false;
    }
}

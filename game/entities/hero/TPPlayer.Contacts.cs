using System.Collections;
using VexilEngine;

/// What hurts the hero. A hit costs a life, throws and stuns him, and then protects him for three seconds. In the
/// tutorial he cannot be hurt.
public partial class TPPlayer
{
    const float ProtectionTime = 3;
    // His material doubles its colour, as screen pictures do.
    static readonly Color RestColor = new Color(0.5f, 0.5f, 0.5f, 1);
    static readonly Color HurtColor = new Color(0.8f, 0.6f, 0.6f, 1);

    /// He stands in the dome's field, where nothing hurts him.
    public static bool inShelter;

    static TPProtection protection;

    /// Nothing hurts him, wherever he stands.
    public static bool hitLock => protection != TPProtection.None;

    public static void BeginProtection(TPProtection reason) => protection |= reason;

    public static void EndProtection(TPProtection reason) => protection &= ~reason;

    void OnTriggerEnter(Collider other)
    {
        if (!TPGameState.playing)
            return;
        if (other.Tag() == TPTag.Shelter)
            inShelter = true;
        else if (!hitLock && !inShelter && !TPInGameMenu.tutorialMode)
            MeetEnemy(other);
    }

    void OnTriggerExit(Collider other)
    {
        if (other.Tag() == TPTag.Shelter)
            inShelter = false;
    }

    void MeetEnemy(Collider other)
    {
        if (!other.Tag().IsHostile())
            return;
        Debug.Log("The hero is hit by " + other.name);
        Vector3 heading = other.transform.forward.OnGround();
        switch (other.Tag())
        {
            case TPTag.Gulper:
                // It takes his last life without a sound or a throw.
                if (TPGameState.lives == 1)
                    LoseLife();
                else if (TPEnemy2.IsCharging(other))
                    TakeCharge(heading * (other.GetComponent<TPEnemy2>().Size + 1));
                else
                    TakeBump(heading);
                break;
            case TPTag.Mite:
            case TPTag.Hive:
            case TPTag.Hopper:
            case TPTag.Warden:
                if (!FlareAbsorbsHit())
                    TakeBump(heading);
                break;
            case TPTag.Wisp:
                if (!FlareAbsorbsHit())
                    TakeHit(KnockbackBlast, 1, TPClips.BlastHit);
                break;
        }
    }

    void TakeBump(Vector3 heading)
    {
        TakeHit(code => Knockback(code, heading * Random.Range(15, 20), 0.3f), 0.3f, TPClips.Hit);
    }

    void TakeCharge(Vector3 force)
    {
        TakeHit(code => Knockback(code, force * Random.Range(25, 30), 1.5f), 1.2f, TPClips.Hit);
    }

    /// On easy a flare in stock goes off by itself instead. Only a gulper is too quick for it.
    static bool FlareAbsorbsHit()
    {
        if (TPFrontEndMenu.gameMode != TPGameMode.Easy || TPGameState.itemBCount <= 0)
            return false;
        TPScoreReporter.itemFreeRun = false;
        TPHud.AbsorbHit();
        return true;
    }

    void TakeHit(TPProgram knockback, float stunTime, string clip)
    {
        TPSoundBank.Play(hitClip);
        LoseLife();
        if (TPGameState.playing)
        {
            StartCoroutine(BlinkAfterHit());
            StartCoroutine(Stun(stunTime));
            Interrupt(clip);
        }
        StartCode(knockback);
    }

    void LoseLife()
    {
        TPScoreReporter.itemFreeRun = false;
        TPHud.ShowLives(--TPGameState.lives);
        if (TPGameState.lives <= 0)
            EndGame();
    }

    /// A knock-back must not drag him out of a vehicle. Stopping it stops every program, so the rest are made good.
    void StopReeling()
    {
        StopAllPrograms();
        EndBlink();
        TPGameState.stunned = false;
        StartCoroutine(GaugeFlash());
        StartCoroutine(nameof(Regenerate));
    }

    static IEnumerator Knockback(TPCode code, Vector3 offset, float seconds)
    {
        yield return code.StartHere();
        yield return code.MoveByEaseOut(TPCameraZoom.ThrowInside(TPGameState.heroTransform.position, offset), seconds);
    }

    /// The wisp tells its heading as it bursts, which may be just after the hero has felt it.
    static IEnumerator KnockbackBlast(TPCode code)
    {
        yield return code.StartHere();
        Vector3 offset = TPGameState.shockwaveDirection.OnGround() * Random.Range(30, 60);
        yield return code.MoveByEaseOut(TPCameraZoom.ThrowInside(TPGameState.heroTransform.position, offset), 1);
    }

    IEnumerator BlinkAfterHit()
    {
        BeginProtection(TPProtection.Hit);
        for (float end = Time.time + ProtectionTime; Time.time < end;)
        {
            bodyRenderer.material.color = HurtColor;
            yield return new WaitForSeconds(0.07f);
            bodyRenderer.material.color = RestColor;
            yield return new WaitForSeconds(0.08f);
        }
        EndBlink();
    }

    void EndBlink()
    {
        bodyRenderer.material.color = RestColor;
        EndProtection(TPProtection.Hit);
    }

    static IEnumerator Stun(float seconds)
    {
        TPGameState.stunned = true;
        yield return new WaitForSeconds(seconds);
        TPGameState.stunned = !TPGameState.playing;
    }
}

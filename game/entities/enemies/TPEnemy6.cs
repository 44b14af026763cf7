using System.Collections;
using VexilEngine;

/// The mite, which swarms: it scuttles toward the hero, rests, and scuttles on.
public class TPEnemy6 : TPSmallEnemy
{
    const float SlowDown = 20;
    const int KnockbackFrames = 6;
    const float KnockbackStep = 4;
    const float ChargePause = 0.3f;

    protected override bool ScoresInView => true;

    // In seconds. The harder the game, the longer it walks and the less it rests.
    static float WalkTime => Random.Range(TPFrontEndMenu.gameMode.Choose(3f, 4f, 4f),
                                          TPFrontEndMenu.gameMode.Choose(7f, 8f, 11f));
    static float RestTime => Random.Range(TPFrontEndMenu.gameMode.Choose(2.5f, 2f, 1.5f),
                                          TPFrontEndMenu.gameMode.Choose(3.5f, 3f, 3f));

    public override void DefeatAllActive()
    {
        if (Revealed)
            Defeat();
    }

    protected override void OnSpawn()
    {
        base.OnSpawn();
        speed = TPGameState.tuning.enemy6Speed + Random.Range(-4, 4);
        StartCoroutine(WanderLoop());
    }

    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Bullet:
            case TPTag.Lob:
                TakeHit(TPGameState.HitDamage, Knockback(other.transform.forward.OnGround()));
                break;
            case TPTag.Charge:
                TakeHit(PowerOf(other), HitPause(ChargePause));
                break;
            case TPTag.Walker:
                if (TPGameState.counterEngaged)
                    Defeat();
                break;
            default:
                base.OnContact(other);
                break;
        }
    }

    protected override void SetSlowed(bool slowed) => speed += slowed ? -SlowDown : SlowDown;

    void TakeHit(int damage, IEnumerator reaction)
    {
        if (!Survives(damage))
            return;
        TPSoundBank.Play(TPSound.MiteHit);
        StartCoroutine(reaction);
    }

    IEnumerator WanderLoop()
    {
        while (true)
        {
            yield return new WaitForSeconds(WalkTime);
            resting = true;
            anim.PlayLoop(TPClips.Idle);
            yield return new WaitForSeconds(RestTime);
            DrawTargetOffset();
            Walk();
        }
    }

    IEnumerator Knockback(Vector3 direction)
    {
        Hold();
        for (int frame = 0; frame < KnockbackFrames; frame++)
        {
            cachedTransform.position += direction * KnockbackStep;
            yield return TPWait.FrameOfPlay;
        }
        LetGo();
    }
}

using System.Collections;
using VexilEngine;

/// The hive, which stops every few seconds to release wisps. It is the one creature that may leave a launcher behind.
public class TPEnemy3 : TPHeavyEnemy
{
    const int WispsPerHive = 3;
    const int RocketDamage = 4;
    const float WalkClipSpeed = 1.1f;
    const float ReleaseTime = 0.8f;
    /// The wisps leave this far behind its centre.
    const float ReleaseDistance = 6;
    const float ChargePause = 0.15f;

    /// On while it releases a wisp.
    public ParticleEmitter releaseEmitter;

    public override TPEnemyKind Kind => TPEnemyKind.Hive;

    protected override void OnSpawn()
    {
        base.OnSpawn();
        anim[TPClips.Walk].speed = WalkClipSpeed;
        StartCoroutine(ShootLoop(TPFrontEndMenu.gameMode.Choose(Random.Range(1, 3), Random.Range(2, 4), WispsPerHive)));
    }

    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Bullet:
            case TPTag.Lob:
                TakeShot(other, TPGameState.HitDamage);
                break;
            case TPTag.Rocket:
                TakeShot(other, RocketDamage);
                break;
            case TPTag.Charge:
                if (Survives(PowerOf(other)))
                    StartCoroutine(HitPause(ChargePause));
                break;
            case TPTag.Crush:
                Defeat();
                break;
            default:
                base.OnContact(other);
                break;
        }
    }

    protected override void OnDefeat()
    {
        TPSoundBank.Play(TPSound.HiveDefeat);
        releaseEmitter.SetEmitting(false);
        base.OnDefeat();
    }

    protected override IEnumerator DefeatSequence()
    {
        anim.PlayOnce(TPClips.Defeat);
        yield return StartCoroutine(Topple());
        yield return new WaitForSeconds(1.3f);
        AwardScore();
        Retire();
    }

    protected override void DropItems(Vector3 position)
    {
        base.DropItems(position);
        TPItemDrops.DropItemB(position);
    }

    void TakeShot(Collider shot, int damage)
    {
        TPSoundBank.Play(TPSound.HiveHit);
        Vector3 direction = shot.transform.forward.OnGround();
        if (Survives(damage) && moving)
            StartCode(code => HeavyRecoilProgram(code, direction));
    }

    IEnumerator HeavyRecoilProgram(TPCode code, Vector3 direction)
    {
        Hold();
        anim.PlayLoop(TPClips.Hit);
        yield return code.StartHere();
        yield return code.MoveByEaseOut(direction * HeavyRecoilDistance, HeavyRecoilTime);
        LetGo();
    }

    IEnumerator ShootLoop(int wispCount)
    {
        while (true)
        {
            if (Revealed)
                yield return StartCoroutine(ReleaseWisps(wispCount));
            yield return new WaitForSeconds(Random.Range(6f, 8f));
        }
    }

    IEnumerator ReleaseWisps(int count)
    {
        Hold();
        if (Random.Range(0, 2) == 0)
            StartCoroutine(ScreenFlash(CallOutAbove));
        anim.PlayLoop(TPClips.Release);
        releaseEmitter.SetEmitting(true);
        for (int i = 0; i < count; i++)
        {
            TPWanderer wisp = TPStageObjects.wisps[(Slot * WispsPerHive + i) % TPStageObjects.wisps.Count];
            wisp.Release(cachedTransform.position + Backward * ReleaseDistance);
            yield return new WaitForSeconds(ReleaseTime);
        }
        releaseEmitter.SetEmitting(false);
        LetGo();
    }
}

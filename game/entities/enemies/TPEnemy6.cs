using System.Collections;
using VexilEngine;

/// The mite, which swarms: it scuttles toward the hero, rests, and scuttles on.
public class TPEnemy6 : TPSmallEnemy
{
    const float SlowDown = 20;
    const float ChargePause = 0.3f;

    protected override bool ScoresInView => true;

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
}

using System.Collections;
using VexilEngine;

/// The mite and the practice drone: so frail that whatever they do not know kills them.
public abstract class TPSmallEnemy : TPRoamingEnemy
{
    const int KnockbackFrames = 6;
    const float KnockbackStep = 4;

    /// It went down a gulper's throat, which leaves no remains, and scores nothing in view.
    bool eaten;

    public override TPEnemyKind Kind => TPEnemyKind.Mite;

    /// Whether a defeat in view is worth points. One out of view always is.
    protected abstract bool ScoresInView { get; }

    /// Skids a short way along the ground.
    public IEnumerator Knockback(Vector3 direction)
    {
        Hold();
        for (int frame = 0; frame < KnockbackFrames; frame++)
        {
            cachedTransform.position += direction * KnockbackStep;
            yield return TPWait.FrameOfPlay;
        }
        LetGo();
    }

    protected override void OnSpawn()
    {
        base.OnSpawn();
        eaten = false;
    }

    /// The contacts that both kinds take alike.
    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Player:
            case TPTag.Neutral:
                break;
            case TPTag.Push:
                StartCode(RecoilProgram);
                break;
            case TPTag.Shelter:
                StartCode(SlowProgram);
                break;
            case TPTag.Gulper:
                eaten = !TPEnemy2.IsCharging(other);
                if (eaten)
                    Defeat();
                else
                    StartCode(LaunchProgram);
                break;
            case TPTag.Beam:
                Defeat();
                burnEmitters.SetEmitting(enabled);
                break;
            default:
                Defeat();
                break;
        }
    }

    protected override IEnumerator DefeatSequence()
    {
        anim.PlayOnce(TPClips.Defeat);
        if (eaten)
        {
            yield return new WaitForSeconds(1);
            Retire();
            yield break;
        }
        TPSoundBank.Play(TPSound.MiteDefeat);
        yield return null;
        yield return StartCoroutine(DefeatSlide(3, 0.04f));
        TPSceneObjects.SpawnGroundBurstA(shadow.position);
        burnEmitters.SetEmitting(false);
        if (ScoresInView)
            AwardScore();
        yield return new WaitForSeconds(0.6f);
        Retire();
    }
}

using System.Collections;
using VexilEngine;

/// The hopper, which answers a hit by crouching and leaping at the hero, and a little beyond.
public class TPEnemy4 : TPHeavyEnemy
{
    const float JumpWindup = 0.7f;
    const float OvershootOnFoot = 30;
    const float OvershootWalker = 55;
    const float LandingTime = 0.2f;
    const float HighestJumpLimit = 120;

    /// Raises dust where it lands.
    public ParticleEmitter landEmitter;
    /// A hopper with a value above 120 here never leaps when it is shot.
    public float jumpLimit;

    bool jumping;
    /// Of the last leap. It cannot judge the skimmer or the launcher, and then leaps as far as it did before.
    float jumpDistance;

    public override TPEnemyKind Kind => TPEnemyKind.Hopper;

    float JumpTime => 0.4f + jumpDistance / 200;

    float JumpHeight => 30 + jumpDistance / 5;

    protected override void OnSpawn()
    {
        base.OnSpawn();
        EndJump();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        EndJump();
    }

    void LateUpdate() => FollowShadow();

    /// The shadow stays on the ground and spreads as the hopper rises.
    void FollowShadow()
    {
        Vector3 position = cachedTransform.position;
        float spread = 0.01f * position.y;
        shadow.localScale = new Vector3(3 + spread, 1, 2.4f + spread);
        shadow.PlaceUnder(position);
    }

    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Bullet:
            case TPTag.Lob:
                if (Survives(TPGameState.HitDamage) && Revealed && jumpLimit <= HighestJumpLimit)
                    Jump();
                break;
            case TPTag.Charge:
                Survives(PowerOf(other));
                break;
            case TPTag.Rocket:
                Defeat();
                break;
            case TPTag.Crush:
                Survives(TPGameState.CrushDamage);
                break;
            case TPTag.Shelter:
                // The dome plucks it out of the air.
                Interrupt();
                EndJump();
                Walk();
                base.OnContact(other);
                break;
            default:
                base.OnContact(other);
                break;
        }
    }

    protected override void EnterBeam()
    {
        base.EnterBeam();
        fleeing = !jumping;
    }

    protected override void LeaveBeam()
    {
        base.LeaveBeam();
        Jump();
    }

    protected override void OnDefeat()
    {
        TPSoundBank.Play(TPSound.HopperDefeat);
        base.OnDefeat();
    }

    protected override IEnumerator DefeatSequence()
    {
        anim.PlayOnce(TPClips.Defeat);
        yield return null;
        yield return StartCoroutine(DefeatSlide(4, 0.05f));
        TPSceneObjects.SpawnGroundBurstA(shadow.position);
        yield return new WaitForSeconds(0.6f);
        AwardScore();
        Retire();
    }

    void Jump()
    {
        if (!jumping)
            StartCode(JumpProgram);
    }

    void EndJump()
    {
        jumping = false;
        landEmitter.SetEmitting(false);
    }

    IEnumerator JumpProgram(TPCode code)
    {
        jumping = true;
        Hold();
        cachedTransform.LookAt(TPStageDirector.target);
        yield return code.StartHere();
        anim.PlayOnce(TPClips.Jump);
        yield return code.Wait(JumpWindup);

        if (TPGameState.counterMode == TPCounterMode.OnFoot)
            TakeAim(OvershootOnFoot);
        else if (TPGameState.counterMode == TPCounterMode.Walker)
            TakeAim(OvershootWalker);
        yield return code.MoveInArc(-Backward * jumpDistance, JumpHeight, JumpHeight, JumpTime);

        landEmitter.SetEmitting(true);
        anim.PlayLoop(TPClips.Walk);
        this.SetLocalPosition(cachedTransform.position.OnGround());
        yield return code.Wait(LandingTime);
        EndJump();
        LetGo();
    }

    void TakeAim(float overshoot)
    {
        cachedTransform.LookAt(TPStageDirector.target);
        jumpDistance = DistanceTo(TPStageDirector.target.position) + overshoot;
    }
}

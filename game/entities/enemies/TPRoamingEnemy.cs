using System.Collections;
using VexilEngine;

/// A creature that walks the stage by itself. In view it steers for the director's target; out of view it keeps its
/// heading, and a marker at the screen's edge points to it.
public abstract class TPRoamingEnemy : TPEnemy
{
    /// In units per second: under the dome, and while fleeing the beam.
    const float SlowedSpeed = 20;
    const float FleeSpeed = 80;

    /// Its marker at the edge of the screen.
    public GUITexture edgeMarker;

    /// It stands of its own accord, until it walks on or something stirs it.
    protected bool resting;
    /// It scrambles away from the walker for as long as it stands in the beam.
    protected bool fleeing;
    protected float speed;
    protected Vector3 targetOffset;

    TPBlinkEffectB indicator;
    /// How many of its programs keep it from walking; see `Hold`.
    int holds;

    protected bool moving => holds == 0 && !resting && !fleeing && !defeated;

    protected bool Revealed => indicator.onScreen;

    Vector3 AwayFromTarget => (cachedTransform.position - TPStageDirector.target.position).OnGround().normalized;

    // In seconds. The harder the game, the longer it walks and the less it rests.
    static float WalkTime => Random.Range(TPFrontEndMenu.gameMode.Choose(3f, 4f, 4f),
                                          TPFrontEndMenu.gameMode.Choose(7f, 8f, 11f));
    static float RestTime => Random.Range(TPFrontEndMenu.gameMode.Choose(2.5f, 2f, 1.5f),
                                          TPFrontEndMenu.gameMode.Choose(3.5f, 3f, 3f));

    public override void DefeatAllActive()
    {
        if (!defeated && Revealed)
            Survives(TPGameState.ScreenBlastDamage);
    }

    /// Walks and rests in turn, as only the mite does.
    public IEnumerator WanderLoop()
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

    /// Freezes for a moment.
    public IEnumerator HitPause(float seconds)
    {
        Hold();
        anim.Stop();
        yield return new WaitForSeconds(seconds);
        anim.PlayLoop(TPClips.Walk);
        LetGo();
    }

    /// The defeat as the player sees it, ending in `Retire`.
    protected abstract IEnumerator DefeatSequence();

    protected override void OnSpawn()
    {
        indicator = anim.gameObject.GetComponentInChildren<TPBlinkEffectB>();
        indicator.tracked = cachedTransform;
        indicator.marker = edgeMarker;
        indicator.Restart();
        speed = Kind.speed;
        holds = 0;
        fleeing = false;
        DrawTargetOffset();
        Walk();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        indicator.SetEnabled(false);
    }

    /// A defeat that nobody sees takes no time.
    protected override void OnDefeat()
    {
        Collapse();
        if (Revealed)
        {
            StartCoroutine(DefeatSequence());
            return;
        }
        AwardScore();
        Retire();
    }

    protected virtual void Update()
    {
        if (moving)
        {
            if (Revealed)
                cachedTransform.TurnToward(TPStageDirector.target.position + targetOffset, Kind.turnRate);
            cachedTransform.Advance(speed);
        }
        if (fleeing)
            cachedTransform.Translate(AwayFromTarget * (FleeSpeed * Time.deltaTime), Space.World);
    }

    /// Ends whatever it was doing. In the beam it burns on.
    protected void Interrupt()
    {
        StopAllPrograms();
        holds = 0;
        fleeing = false;
        callOut.SetEnabled(false);
        if (inBeam && !defeated)
            StartCoroutine(nameof(ContactDamage));
    }

    protected void Collapse()
    {
        indicator.enabled = false;
        Interrupt();
    }

    /// Keeps it from walking until the matching `LetGo`. Holds may overlap: it walks on after the last of them.
    protected void Hold() => holds++;

    protected void LetGo()
    {
        holds--;
        Walk();
    }

    protected void Walk()
    {
        resting = false;
        if (holds == 0)
            anim.PlayLoop(TPClips.Walk);
    }

    /// Hurled aside by a charging gulper.
    protected IEnumerator LaunchProgram(TPCode code)
    {
        Hold();
        yield return StartCoroutine(Thrown(code, Random.Range(80f, 140f), 1.5f));
        LetGo();
    }

    protected IEnumerator PullToDome(TPCode code)
    {
        yield return code.StartHere();
        float seconds = Random.Range(Kind.shortestPull, Kind.longestPull);
        // An offset and no place, or whoever is thrown aside as he comes down from a leap would stay in the air.
        Vector3 way = TPGameState.shelterCentre.OnGround() + targetOffset - cachedTransform.position;
        yield return code.MoveByEaseIn(way, seconds);
    }

    /// Pulled to the dome, and slow for as long as it stands.
    protected virtual IEnumerator SlowProgram(TPCode code)
    {
        Hold();
        yield return StartCoroutine(PullToDome(code));
        SetSlowed(true);
        LetGo();
        yield return code.Wait(TPStageProp.shelterTime);
        SetSlowed(false);
    }

    protected virtual void SetSlowed(bool slowed) => speed = slowed ? SlowedSpeed : Kind.speed;

    void DrawTargetOffset() => targetOffset = TPGround.RandomOffset(Kind.aimSpread);
}

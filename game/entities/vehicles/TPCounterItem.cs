using System.Collections;
using VexilEngine;

/// A vehicle from the shop. It drops beside the hero, who boards it by touching it; from then on its hull takes the
/// hits in his place, until it is wrecked and he is thrown clear.
public abstract class TPCounterItem : TPActor
{
    const float WreckTime = 3.5f;
    const int Waiting = 1;
    const int NotWaiting = 2;
    static readonly Vector3 ExitOffset = new Vector3(20, 0, 20);

    public Animation bodyAnimation;
    /// Shown while it stands empty, and while the hero sits in it. Either may be left empty.
    public Renderer idleRenderer;
    public Renderer engagedRenderer;
    /// Its edge marker, which runs while it waits.
    public Behaviour idleBehaviour;
    /// The wreck's three fires, in the order in which they break out.
    public ParticleEmitter[] burstEmitters;
    /// Played when it is delivered and when it is wrecked.
    public AudioClip startSound;
    public AudioClip finishSound;

    /// It is burning, and the hero is safe while he gets clear.
    bool wrecked;
    /// The pushes and stalls that are under way.
    int jolts;

    /// It has been bought and waits to be boarded.
    public bool Available { get; private set; }

    /// It ignores the pads: until the last jolt is over, and once the game has ended.
    public bool Reeling => jolts > 0 || !TPGameState.playing;

    /// The hero sits in it.
    protected bool Engaged => TPGameState.counterMode == Mode;

    protected abstract TPCounterMode Mode { get; }

    protected abstract TPSavedObject Saved { get; }

    protected abstract Vector3 ParkPosition { get; }

    protected abstract TPHudLayout Layout { get; }

    /// Setting it redraws the gauge.
    protected abstract int Hull { get; set; }

    public void Deliver()
    {
        enabled = true;
        SetAvailable(true);
        TPSoundBank.Play(startSound);
        GetComponent<TPDropActor>().enabled = true;
    }

    /// Takes it off the stage at once, whatever it was doing. A hero who sat in it is put down beside it.
    public void Withdraw()
    {
        if (Engaged)
            Vacate();
        if (wrecked)
            TPPlayer.EndProtection(TPProtection.Wreck);
        wrecked = false;
        GetComponent<TPDropActor>().enabled = false;
        burstEmitters.SetEmitting(false);
        StopAllPrograms();
        jolts = 0;
        bodyAnimation.Halt();
        Park();
        TPGameState.counterEngaged = enabled = false;
    }

    public virtual void Park() => transform.position = ParkPosition;

    public void SaveState()
    {
        Saved[TPSavedObject.State] = Available ? Waiting : NotWaiting;
        Saved.SavePose(transform);
    }

    public void RestoreState()
    {
        if (Engaged)
        {
            enabled = true;
            Saved.RestorePose(cachedTransform);
            Occupy();
        }
        else if (!TPGameState.counterEngaged && Saved[TPSavedObject.State] == Waiting)
        {
            enabled = true;
            cachedTransform.position = Saved.PlaceAt(0);
            SetAvailable(true);
        }
        else
        {
            Park();
        }
    }

    /// Hands the pads to the vehicle's own scripts, or takes them back.
    protected abstract void SetControls(bool on);

    /// Fills the gauges for a new ride.
    protected abstract void Refuel();

    /// Something has touched it while the hero is aboard.
    protected abstract void TakeHit(Collider other);

    /// A push or a stall has begun or ended.
    protected virtual void OnJolted() { }

    protected override void OnDisable()
    {
        base.OnDisable();
        SetAvailable(false);
    }

    void OnTriggerEnter(Collider other)
    {
        if (!TPGameState.playing)
            return;
        if (Engaged)
            TakeHit(other);
        else if (Available && !TPGameState.counterEngaged && other.Tag() == TPTag.Player)
            Engage();
    }

    /// Pushes add up, so only where they lead to can be held inside the stage.
    void LateUpdate() => cachedTransform.position = TPCameraZoom.InsideStage(cachedTransform.position);

    protected bool Survives(int damage)
    {
        Hull = Mathf.Max(0, Hull - damage);
        if (Hull == 0)
            StartCoroutine(FinishEngagement());
        return Hull > 0;
    }

    protected void Push(Vector3 direction, float distance, float seconds)
    {
        StartCode(code => Reel(PushProgram(code, direction.OnGround() * distance, seconds)));
    }

    /// It reels for as long as `jolt` runs.
    protected IEnumerator Reel(IEnumerator jolt)
    {
        jolts++;
        OnJolted();
        yield return StartCoroutine(jolt);
        jolts--;
        OnJolted();
    }

    void SetAvailable(bool available)
    {
        Available = available;
        idleBehaviour.SetEnabled(available);
        if (available)
            engagedRenderer.SetShown(false);
    }

    /// The hero climbs in.
    void Engage()
    {
        Debug.Log("The hero boards the " + name);
        Refuel();
        Occupy();
        TPMusicPlayer.Play(TPMusicTrack.Vehicle);
        TPCameraZoom.ZoomTo(TPZoom.Vehicle);
        TPHud.StartNotice(TPNotice.Boarded, 2.5f);
        TPHud.SlidePanels(Layout);
        TPScoreReporter.CountRide();
    }

    void Occupy()
    {
        TPPlayer.instance.Board();
        SetAvailable(false);
        TPGameState.counterEngaged = true;
        TPGameState.counterMode = Mode;
        idleRenderer.SetShown(false);
        engagedRenderer.SetShown(true);
        SetControls(true);
    }

    void Vacate()
    {
        SetControls(false);
        idleRenderer.SetShown(true);
        engagedRenderer.SetShown(false);
        TPGameState.counterMode = TPCounterMode.OnFoot;
        TPGameState.heroTransform.position = cachedTransform.position.OnGround() + ExitOffset;
        TPPlayer.SetOnFoot(true);
        TPHud.SlidePanels(TPHudLayout.OnFoot);
        TPCameraZoom.ZoomTo(TPZoom.OnFoot);
    }

    static IEnumerator PushProgram(TPCode code, Vector3 offset, float seconds)
    {
        yield return code.StartHere();
        yield return code.MoveBy(offset, seconds);
    }

    /// The hull has given out: the hero is thrown clear and the wreck burns.
    IEnumerator FinishEngagement()
    {
        Vacate();
        wrecked = true;
        TPPlayer.BeginProtection(TPProtection.Wreck);
        TPSoundBank.Play(finishSound);
        TPMusicPlayer.Play(TPMusicTrack.Stage);
        TPHud.ShowMarker();
        StartCoroutine(EmitterSequence());
        yield return new WaitForSeconds(WreckTime);
        Withdraw();
        Debug.Log("The wreck is cleared away");
        // Only now are vehicles on sale again.
        TPHud.ShowMarker();
    }

    IEnumerator EmitterSequence()
    {
        float[] lightingPauses = { 1, 0.3f, 1 };
        for (int i = 0; i < burstEmitters.Length; i++)
        {
            burstEmitters[i].emit = true;
            yield return new WaitForSeconds(lightingPauses[i]);
        }
        foreach (ParticleEmitter fire in burstEmitters)
        {
            fire.emit = false;
            yield return new WaitForSeconds(0.5f);
        }
    }
}

using System.Collections;
using VexilEngine;

/// What all night creatures share. Each stands in the level from the start and is on the stage exactly while its
/// script is enabled: enabling it builds it afresh, contacts wear it down, and after its defeat it parks and switches
/// itself off. The object carries a trigger sphere; the visible body is a copy of the kind's model.
public abstract class TPEnemy : TPActor
{
    protected const float RecoilTime = 0.5f;
    protected const float ShoveTime = 1.2f;
    /// How far, and in how many seconds, shots throw a hive or a warden.
    protected const float HeavyRecoilDistance = 55;
    protected const float HeavyRecoilTime = 1.6f;
    /// A sphere moved here, under the ground, meets nothing.
    static readonly Vector3 BuriedCentre = new Vector3(0, -20, 0);
    /// From the creature's place on the screen to the corner of its call-out, in pixels.
    protected static readonly Vector2 CallOutAbove = new Vector2(-17, 40);

    /// The blob on the ground, a child.
    public Transform shadow;
    /// On while it stands in the beam.
    public ParticleEmitter[] burnEmitters;
    /// A picture that flashes beside gulpers, hives and wardens when they act. May be left empty.
    public GUITexture callOut;

    /// Contacts are ignored while this is set: from its defeat until it next spawns.
    protected bool defeated = true;
    protected bool inBeam;
    protected Animation anim;
    /// The copy of the model; null while there is none.
    protected GameObject part;

    GameObject prefab;
    SphereCollider trigger;
    Vector3 shadowPosition;
    Vector3 shadowScale;

    public abstract TPEnemyKind Kind { get; }

    public int HitPoints { get; set; }

    /// Null for the tutorial's drones.
    public TPEnemyPool Pool { get; set; }
    public int Slot { get; set; }

    protected virtual int MostHitPoints => Kind.StartHitPoints;

    protected Vector3 Backward => -cachedTransform.forward.OnGround();

    /// The flare has gone off.
    public virtual void DefeatAllActive() { }

    public virtual void Save(TPSavedObject saved)
    {
        saved.SavePose(cachedTransform);
        saved[TPSavedObject.Value] = HitPoints;
    }

    public virtual void Restore(TPSavedObject saved)
    {
        saved.RestorePose(transform);
        enabled = true;
        HitPoints = TPSaveKeys.ReadInt(saved.Key(TPSavedObject.Value), 1, MostHitPoints);
    }

    /// Takes it off the stage at once, and frees its slot.
    public void Retire()
    {
        DropPart();
        cachedTransform.position = Kind.parkPosition;
        cachedTransform.rotation = Quaternion.identity;
        Pool?.Recycle(Slot);
        enabled = false;
    }

    /// The kind's own share of a spawn.
    protected abstract void OnSpawn();

    /// Shows the defeat, and sees to `AwardScore` and `Retire`.
    protected abstract void OnDefeat();

    /// Something has touched the living creature. Here are the contacts that most kinds take alike.
    protected virtual void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Beam:
                EnterBeam();
                break;
            case TPTag.Walker:
                MeetWalker();
                break;
            case TPTag.Skimmer:
                MeetSkimmer();
                break;
            case TPTag.Push:
                StartCode(RecoilProgram);
                break;
        }
    }

    protected virtual GameObject BuildPart() => part = TPObjectFactory.InstantiateUnder(prefab, cachedTransform);

    protected override void Awake()
    {
        base.Awake();
        prefab = TPResources.Model(Kind.name);
        trigger = GetComponent<SphereCollider>();
        shadowPosition = shadow.localPosition;
        shadowScale = shadow.localScale;
    }

    protected sealed override void OnEnable()
    {
        base.OnEnable();
        StopAllCoroutines();
        DropPart();
        cachedTransform.localScale = Vector3.one;
        anim = BuildPart().GetComponentInChildren<Animation>();
        anim[TPClips.Walk].speed = TPStageDirector.animationSpeed;

        // Shadows at different heights do not flicker where they overlap.
        shadow.localPosition = shadowPosition + Vector3.up * Random.Range(-0.3f, 0.4f);
        shadow.localScale = shadowScale;
        trigger.center = Kind.triggerCentre;
        trigger.radius = Kind.triggerRadius;
        burnEmitters.SetEmitting(false);
        HitPoints = Kind.StartHitPoints;
        defeated = inBeam = false;
        OnSpawn();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        defeated = true;
        StopAllCoroutines();
        callOut.SetEnabled(false);
        anim.Halt();
    }

    void OnTriggerEnter(Collider other)
    {
        if (!defeated)
            OnContact(other);
    }

    void OnTriggerExit(Collider other)
    {
        if (!defeated && inBeam && other.Tag() == TPTag.Beam)
            LeaveBeam();
    }

    /// Takes hit points, and defeats the creature when they run out.
    protected bool Survives(int damage)
    {
        HitPoints -= damage;
        if (HitPoints <= 0)
            Defeat();
        return !defeated;
    }

    protected void Defeat()
    {
        if (defeated)
            return;
        HitPoints = 0;
        LeavePlay();
        TPDefeatRecords.Count(Kind.group);
        OnDefeat();
    }

    /// Nothing touches it from now on.
    protected void LeavePlay()
    {
        defeated = true;
        trigger.center = BuriedCentre;
        trigger.radius = 0;
        burnEmitters.SetEmitting(false);
    }

    protected virtual void AwardScore()
    {
        TPSceneSetup.AddScore(Kind.points);
        TPHud.ShowScore();
        DropItems(cachedTransform.position);
    }

    protected virtual void DropItems(Vector3 position)
    {
        if (TPItemDrops.BelowDropLimit)
            TPItemDrops.DropItem(position, Kind.CurrentWave.dropChance + TPItemDrops.dropBonus[(int)Kind.group]);
    }

    protected static int PowerOf(Collider charge) => charge.GetComponent<TPParticleTarget>().Power;

    protected virtual void EnterBeam()
    {
        inBeam = true;
        burnEmitters.SetEmitting(true);
        StopCoroutine(nameof(ContactDamage));
        StartCoroutine(nameof(ContactDamage));
    }

    protected virtual void LeaveBeam()
    {
        inBeam = false;
        burnEmitters.SetEmitting(false);
        StopCoroutine(nameof(ContactDamage));
    }

    /// One tick of the beam.
    protected virtual void Burn() => Survives(TPGameState.FireDamage);

    protected IEnumerator ContactDamage()
    {
        while (true)
        {
            yield return new WaitForSeconds(TPGameState.FireInterval);
            if (defeated)
                yield break;
            Burn();
        }
    }

    /// The walker treads on it.
    protected void MeetWalker()
    {
        if (TPGameState.counterEngaged && Survives(TPGameState.HitDamage))
            StartCode(ShoveProgram);
    }

    /// The skimmer rams it, and throws it if it is under way.
    protected void MeetSkimmer()
    {
        if (!TPGameState.counterEngaged)
            return;
        if (TPGameState.padAActive)
            StartCode(BlastProgram);
        else
            StartCode(ShoveProgram);
        Survives(TPCounterItemA.RamDamage);
    }

    protected virtual IEnumerator RecoilProgram(TPCode code) => Thrown(code, Kind.recoilDistance, RecoilTime);

    protected virtual IEnumerator ShoveProgram(TPCode code) => Pushed(code, Kind.shoveDistance, ShoveTime);

    protected IEnumerator BlastProgram(TPCode code)
    {
        return Thrown(code, TPGameState.blastKnockDistance, TPGameState.BlastKnockTime);
    }

    /// Backward, coming to rest.
    protected IEnumerator Thrown(TPCode code, float distance, float seconds)
    {
        yield return code.StartHere();
        yield return code.MoveByEaseOut(Backward * distance, seconds);
    }

    /// Backward, at a steady pace.
    protected IEnumerator Pushed(TPCode code, float distance, float seconds)
    {
        yield return code.StartHere();
        yield return code.MoveBy(Backward * distance, seconds);
    }

    /// The shadow skids backward after a defeat.
    protected IEnumerator DefeatSlide(float stepLength, float stepTime)
    {
        Vector3 step = Backward * stepLength;
        for (int i = 0; i < 6; i++)
        {
            shadow.position += step;
            yield return new WaitForSeconds(stepTime);
        }
    }

    /// The shadow of a tall creature grows long as it topples.
    protected IEnumerator Topple()
    {
        for (int i = 0; i < 5; i++)
        {
            shadow.localScale += Vector3.forward;
            shadow.localPosition -= Vector3.forward * 4;
            yield return new WaitForSeconds(0.08f);
        }
        TPSceneObjects.SpawnGroundBurstC(shadow.position);
    }

    /// Fades the call-out in and out, keeping it beside the creature.
    protected IEnumerator ScreenFlash(Vector2 offset)
    {
        const int StepsEachWay = 10;
        const float StepTime = 0.06f;
        const float FullAlpha = 0.6f;
        const float AlphaStep = 0.05f;

        if (callOut == null || callOut.enabled)
            yield break;
        callOut.enabled = true;
        float start = Time.time;
        for (int step = 0; step < 2 * StepsEachWay; step = (int)((Time.time - start) / StepTime))
        {
            Vector3 point = TPCameraZoom.viewCamera.WorldToScreenPoint(cachedTransform.position);
            callOut.MoveTo(point.x + offset.x, point.y + offset.y);
            callOut.color = TPPictures.Opacity(FullAlpha - AlphaStep * Mathf.Abs(step - StepsEachWay));
            yield return null;
        }
        callOut.enabled = false;
    }

    protected void DropPart()
    {
        if (part != null)
            Destroy(part);
        part = null;
    }
}

using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// A turret from the shop. It comes down beside the hero, on a `TPTurretRig`, shoots at the last thing that entered its
/// range for a minute and a half, and flies off. The object carries the trigger sphere of its range.
public class TPColliderActorB : TPActor
{
    public const float TurretTime = 90;

    const float CountdownStep = 5;
    const float FarewellTime = 1.4f;
    const float ShotInterval = 0.16f;
    // In the parent's units.
    const float Range = 8;
    const float WaitingHeight = 4;

    /// The child that spins and sways while it is armed.
    public Transform swayPart;
    public Renderer headRenderer;
    /// Shown while it is armed, and kept below it.
    public Renderer armedRenderer;
    public ParticleEmitter flashEmitter;
    /// The column of light in which it arrives and leaves.
    public TPRendererToggleB beacon;
    /// Its local x.
    public float headX;
    /// In degrees per second.
    public float spinSpeed;
    /// It sways this many steps one way, and then back.
    public Vector3 swayStep;
    public int swayCount;
    public float riseHeight;

    /// What is in range, in the order in which it came.
    readonly List<SphereCollider> inRange = new List<SphereCollider>();
    bool armed;
    Vector3 swayRest;

    /// The last to come that still stands, or null. What has fallen lies in range for a while, without a size.
    SphereCollider Prey => inRange.FindLast(creature => creature.radius > 0);

    /// Seconds of service left.
    public float timeLeft { get; set; }

    public override void OnInitialize() => swayRest = swayPart.localPosition;

    protected override void OnEnable()
    {
        base.OnEnable();
        timeLeft = TurretTime;
        headRenderer.enabled = true;
        swayPart.localPosition = swayRest;
        cachedTransform.localPosition = new Vector3(headX, WaitingHeight, 0);
        StartCode(DescendProgram);
        StartCode(Countdown);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        if (!gameObject.active)
            return;
        SetArmed(false);
        headRenderer.enabled = false;
        flashEmitter.SetEmitting(false);
        TPHud.ShowMarker();
    }

    void Update()
    {
        if (!armed)
            return;
        swayPart.Rotate(Vector3.up, spinSpeed * Time.deltaTime);
        armedRenderer.transform.PlaceUnder(cachedTransform.position, armedRenderer.transform.position.y);
    }

    void OnTriggerEnter(Collider other)
    {
        if (armed)
            inRange.Add((SphereCollider)other);
    }

    void OnTriggerExit(Collider other)
    {
        inRange.Remove((SphereCollider)other);
        if (inRange.Count == 0)
            cachedTransform.Face(cachedTransform.forward.OnGround());
    }

    void SetArmed(bool on)
    {
        armed = armedRenderer.enabled = on;
        inRange.Clear();
        GetComponent<SphereCollider>().radius = on ? Range : 0;
    }

    IEnumerator DescendProgram(TPCode code)
    {
        beacon.StrikeAbove(cachedTransform.position);
        yield return code.StartHere();
        yield return code.MoveByEaseOut(Vector3.down * WaitingHeight, 1.2f);
        SetArmed(true);
        StartCoroutine(Sway());
        StartCoroutine(FiringLoop());
    }

    IEnumerator Countdown(TPCode code)
    {
        do
        {
            yield return code.Wait(CountdownStep);
            timeLeft -= CountdownStep;
        } while (timeLeft > 0);
        TPHud.StartNotice(TPNotice.TurretLeaving, 1);
        yield return code.Wait(FarewellTime);

        SetArmed(false);
        beacon.StrikeAbove(cachedTransform.position);
        code.StartHere();
        yield return code.MoveByEaseIn(Vector3.up * riseHeight, 0.8f);
        enabled = false;
    }

    IEnumerator Sway()
    {
        for (int step = 0; swayCount > 0; step++)
        {
            swayPart.position += step / swayCount % 2 == 0 ? swayStep : -swayStep;
            yield return new WaitForSeconds(0.05f);
        }
    }

    IEnumerator FiringLoop()
    {
        while (armed)
        {
            SphereCollider target = Prey;
            if (target != null)
            {
                cachedTransform.LookAt(target.transform);
                TPStageObjects.FireFrom(cachedTransform);
                TPSoundBank.Play(TPSound.TurretShot);
                StartCoroutine(MuzzleFlash());
            }
            yield return new WaitForSeconds(ShotInterval);
        }
    }

    IEnumerator MuzzleFlash()
    {
        flashEmitter.SetEmitting(true);
        yield return null;
        yield return null;
        flashEmitter.SetEmitting(false);
    }
}

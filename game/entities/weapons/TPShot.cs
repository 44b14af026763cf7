using System.Collections;
using VexilEngine;

/// A bullet or a bolt. It flies from where it is enabled until it bursts or its time is up, and glances off the
/// first warden it meets.
public abstract class TPShot : MonoBehaviour
{
    const float BurstTime = 0.15f;
    /// The part of a step that the size of the smallest creature covers.
    const float CoveredStep = 6;
    /// The streak behind it, which is stretched only once it has left the muzzle.
    static readonly Vector3 ShortTrail = new Vector3(9, 1, 9);

    public Renderer bodyRenderer;
    /// May be left empty, as may the emitters.
    public Transform trail;
    public ParticleEmitter[] burstEmitters;
    public ParticleEmitter spark;

    /// In seconds.
    protected float lifeTime;

    /// Null if the level's author gave it a collider of another shape.
    SphereCollider trigger;
    float radius;
    bool flying;
    bool deflectable;

    protected abstract Vector3 ParkPosition { get; }

    protected abstract Vector3 LongTrail { get; }

    /// Seconds from its firing until it is armed.
    protected static float DrawArmDelay() => Random.Range(0.1f, 0.4f);

    /// Ends its flight in a burst.
    public IEnumerator Burst()
    {
        flying = bodyRenderer.enabled = false;
        burstEmitters.SetEmitting(true);
        yield return new WaitForSeconds(BurstTime);
        OnBurnedOut();
    }

    /// One frame of flight.
    protected abstract void Fly();

    /// Sets `lifeTime` and whatever else depends on the dome.
    protected abstract void OnFired();

    protected virtual void OnDeflected() { }

    protected virtual void OnHit() => StartCoroutine(Burst());

    protected virtual void OnBurnedOut() => Retire();

    void Awake()
    {
        trigger = GetComponent<SphereCollider>();
        if (trigger != null)
            radius = trigger.radius;
    }

    void OnEnable()
    {
        flying = deflectable = bodyRenderer.enabled = true;
        ScaleTrail(ShortTrail);
        OnFired();
        StartCoroutine(Expire());
    }

    void OnDisable()
    {
        flying = false;
        StopAllCoroutines();
        burstEmitters.Extinguish();
        spark.SetEmitting(false);
    }

    void Update()
    {
        if (!flying)
            return;
        Vector3 start = transform.position;
        Fly();
        if (trigger != null)
            FillStep((transform.position - start).magnitude);
    }

    /// On a slow machine it swells with its steps, or it would leap over creatures.
    void FillStep(float step)
    {
        float reach = Mathf.Max(radius, (step - CoveredStep) / 2);
        if (trigger.radius != reach)
            trigger.radius = reach;
    }

    void OnTriggerEnter(Collider other)
    {
        if (!flying)
            return;
        if (deflectable && other.Tag() == TPTag.Warden)
            StartCoroutine(Deflect());
        else
            OnHit();
    }

    void ScaleTrail(Vector3 scale)
    {
        if (trail != null)
            trail.localScale = scale;
    }

    void Retire()
    {
        transform.position = ParkPosition;
        enabled = false;
    }

    IEnumerator Expire()
    {
        yield return null;
        yield return null;
        ScaleTrail(LongTrail);
        yield return new WaitForSeconds(lifeTime);
        Retire();
    }

    IEnumerator Deflect()
    {
        deflectable = false;
        spark.SetEmitting(true);
        yield return null;
        spark.SetEmitting(false);
        transform.Face(TPGround.RandomOffset(1));
        OnDeflected();
    }
}

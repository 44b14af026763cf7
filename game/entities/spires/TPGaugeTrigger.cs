using System.Collections;
using VexilEngine;

/// A siphon spire. It smokes when it is nearly down, and in the end it is squeezed flat by its own swirl and explodes,
/// crushing what stands near it. The object carries a trigger sphere.
public abstract class TPGaugeTrigger : TPGaugeDrainer
{
    const float TriggerRadius = 20;
    const int SmokingHitPoints = 10;
    const int SqueezeSteps = 20;
    const float BlastRadius = 60;
    static readonly Vector3 TriggerCentre = new Vector3(0, -5, 0);
    /// Spheres moved up here meet nothing.
    static readonly Vector3 OutOfReach = new Vector3(0, 150, 0);

    /// The child that holds the model.
    public Transform body;
    /// A child tagged `TPTag.Crush`.
    public SphereCollider blastCollider;
    /// On while it stands.
    public ParticleEmitter[] idleEmitters;
    /// Its smoke, which becomes the swirl. The object also has a particle animator and a particle renderer.
    public ParticleEmitter smokeEmitter;
    /// The explosion: a flash, a short ring and a long one.
    public ParticleEmitter flashEmitter;
    public ParticleEmitter shortRingEmitter;
    public ParticleEmitter longRingEmitter;

    Animation modelAnimation;

    /// Shows the model and gives its indicator, not yet enabled.
    protected abstract TPGuiAnimator Appear();

    protected abstract void Disappear();

    /// The dust has settled.
    protected virtual void OnExploded() { }

    protected TPGuiAnimator Indicator { get; private set; }

    SphereCollider Trigger => GetComponent<SphereCollider>();

    protected override void OnEnable()
    {
        base.OnEnable();
        Trigger.center = TriggerCentre;
        Trigger.radius = TriggerRadius;
        SetBlast(false);
        body.localScale = Vector3.one;
        smokeEmitter.minEmission = 10;
        smokeEmitter.maxEmission = 30;
        idleEmitters.SetEmitting(true);

        Indicator = Appear();
        Indicator.tracked = cachedTransform;
        Indicator.enabled = true;
        modelAnimation = body.gameObject.GetComponentInChildren<Animation>();
        modelAnimation.PlayLoop(TPClips.Idle);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        Indicator.SetEnabled(false);
        modelAnimation.Halt();
        idleEmitters.SetEmitting(false);
        new[] { smokeEmitter, flashEmitter, shortRingEmitter, longRingEmitter }.SetEmitting(false);
    }

    protected override void TakeDamage(int damage)
    {
        base.TakeDamage(damage);
        if (HitPoints <= SmokingHitPoints)
            smokeEmitter.emit = true;
    }

    protected override IEnumerator Capture()
    {
        Indicator.enabled = false;
        Trigger.radius = 0;
        Trigger.center = OutOfReach;
        idleEmitters.SetEmitting(false);
        TPCameraZoom.CameraShake();
        yield return StartCoroutine(Squeeze());
        yield return StartCoroutine(Explode());
        OnExploded();
        yield return StartCoroutine(Refill());
        yield return new WaitForSeconds(0.1f);
    }

    IEnumerator Squeeze()
    {
        ParticleRenderer swirl = smokeEmitter.GetComponent<ParticleRenderer>();
        smokeEmitter.GetComponent<ParticleAnimator>().worldRotationAxis = new Vector3(3, 3, 3);
        shortRingEmitter.SetEmitting(true);
        longRingEmitter.SetEmitting(true);
        for (int step = 1; step <= SqueezeSteps; step++)
        {
            swirl.velocityScale += 0.75f;
            body.localScale = new Vector3(1 - (float)step / SqueezeSteps, 1, 1);
            yield return new WaitForSeconds(0.04f);
        }
        Disappear();
        smokeEmitter.GetComponent<ParticleAnimator>().worldRotationAxis = Vector3.zero;
        swirl.velocityScale = -1.5f;
    }

    IEnumerator Explode()
    {
        TPSoundBank.Play(TPSound.SpireBlast);
        smokeEmitter.minEmission = 40;
        smokeEmitter.maxEmission = 40;
        smokeEmitter.emit = true;
        flashEmitter.SetEmitting(true);
        yield return new WaitForSeconds(0.2f);

        SetBlast(true);
        yield return new WaitForSeconds(0.1f);
        SetBlast(false);
        shortRingEmitter.SetEmitting(false);

        yield return new WaitForSeconds(0.8f);
        new[] { smokeEmitter, flashEmitter, longRingEmitter }.SetEmitting(false);
    }

    void SetBlast(bool on)
    {
        blastCollider.transform.position = on ? cachedTransform.position : OutOfReach;
        blastCollider.radius = on ? BlastRadius : 0;
    }
}

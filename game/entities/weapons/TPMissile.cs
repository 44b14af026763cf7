using System.Collections;
using VexilEngine;

/// Something that flies with a model of its own and a trail, and is gone after one burst: a rocket, a wisp or a shell.
public abstract class TPMissile : TPActor
{
    protected static Quaternion NoseUp => Quaternion.AngleAxis(-90, Vector3.right);

    public ParticleEmitter trail;
    /// Kept on the ground below it. May be left empty.
    public Transform shadow;

    GameObject prefab;
    GameObject model;

    protected abstract string ModelName { get; }

    protected abstract Vector3 ParkPosition { get; }

    protected abstract void OnLaunch();

    protected abstract void OnContact(Collider other);

    public override void OnInitialize() => prefab = TPResources.Model(ModelName);

    protected sealed override void OnEnable()
    {
        base.OnEnable();
        cachedTransform.localScale = Vector3.one;
        model = TPObjectFactory.InstantiateUnder(prefab, cachedTransform);
        trail.SetEmitting(true);
        TPSoundBank.Play(TPSound.RocketLaunch);
        OnLaunch();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        trail.SetEmitting(false);
    }

    void OnTriggerEnter(Collider other)
    {
        if (enabled)
            OnContact(other);
    }

    protected void CastShadow() => shadow.PlaceUnder(cachedTransform.position, 0.1f);

    protected void DropModel()
    {
        if (model != null)
            Destroy(model);
    }

    /// A hero whom it touches is thrown along `shockwaveDirection`.
    protected void Burst(Vector3 shockwaveDirection)
    {
        TPGameState.shockwaveDirection = shockwaveDirection;
        TPSoundBank.Play(TPSound.RocketBurst);
        TPSceneObjects.SpawnFacingFlashA(cachedTransform.position, cachedTransform);
        Retire();
    }

    protected void Retire()
    {
        DropModel();
        cachedTransform.position = ParkPosition;
        if (shadow != null)
            shadow.position = TPGameState.HidePosition;
        enabled = false;
    }

    protected IEnumerator DrawnToDome(TPCode code, float distance, float seconds)
    {
        yield return code.StartHere();
        Vector3 direction = (TPGameState.shelterCentre - cachedTransform.position).normalized;
        yield return code.MoveByEaseIn(direction * distance, seconds);
    }
}

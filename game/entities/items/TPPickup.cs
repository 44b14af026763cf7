using System.Collections;
using VexilEngine;

/// Something that lies on the stage to be collected. It is in play while it is enabled: it springs out of whatever
/// dropped it, sparkles where it lands, and parks when it is taken.
public abstract class TPPickup : TPActor
{
    const float TossHeight = 50;
    const float TossSpread = 40;
    /// An item that lands this far out is put back to `ArenaLimit - ArenaInset`.
    const float ArenaLimit = TPGameState.ArenaHalfSize - 15;
    const float ArenaInset = 10;
    const float HopHeight = 40;
    const float HopTime = 0.8f;
    static readonly Vector3 ParkPosition = new Vector3(-500, 910, -500);

    public ParticleEmitter sparkle;
    /// Its edge marker or another effect that runs while it is in play. May be left empty.
    public Behaviour visual;

    /// Raised when the hero touches it, whether or not he has room for it.
    public event System.Action Touched;

    /// A little less than the toss, so that it comes to rest above the ground.
    protected virtual float FallHeight => 45;

    public virtual void Save(TPSavedObject saved) => saved.SavePlace(cachedTransform);

    public virtual void Restore(TPSavedObject saved, float height)
    {
        // It may have been saved on its way out of a creature that fell beyond the wall.
        transform.position = InsideArena(saved.PlaceAt(height));
        enabled = true;
        StopAllPrograms();
        sparkle.SetEmitting(true);
    }

    /// The hero has touched it, on foot or in a vehicle.
    protected abstract void OnTouched();

    protected virtual bool CanBeTakenBy(TPTag tag)
    {
        return tag == TPTag.Player || (TPGameState.counterEngaged && tag.IsVehicle());
    }

    /// The lessons lay their items out where they are to stay.
    protected override void OnEnable()
    {
        base.OnEnable();
        visual.SetEnabled(true);
        if (TPInGameMenu.tutorialMode)
            sparkle.SetEmitting(true);
        else
            StartCode(Appear);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        visual.SetEnabled(false);
        sparkle.SetEmitting(false);
    }

    void OnTriggerEnter(Collider other)
    {
        if (!enabled || !TPGameState.playing || !CanBeTakenBy(other.Tag()))
            return;
        OnTouched();
        Touched?.Invoke();
    }

    protected void Collect()
    {
        cachedTransform.position = ParkPosition;
        enabled = false;
    }

    protected static void SayStockIsFull(float seconds)
    {
        if (!TPHud.NoticeShowing)
            TPHud.StartNotice(TPNotice.StockFull, seconds);
    }

    /// The hero has no room for it: it jumps out of his way and stays.
    protected void Refuse(float noticeSeconds)
    {
        SayStockIsFull(noticeSeconds);
        StartCode(Hop);
    }

    static IEnumerator Hop(TPCode code)
    {
        code.StartHere();
        yield return code.MoveInArc(Vector3.zero, HopHeight, HopHeight, HopTime);
    }

    static Vector3 InsideArena(Vector3 place) => new Vector3(InsideArena(place.x), place.y, InsideArena(place.z));

    static float InsideArena(float coordinate)
    {
        if (Mathf.Abs(coordinate) < ArenaLimit)
            return coordinate;
        return TPTweenMath.Sign(coordinate) * (ArenaLimit - ArenaInset);
    }

    IEnumerator Appear(TPCode code)
    {
        yield return code.StartHere();
        yield return code.MoveInArc(TPGround.RandomOffset(TossSpread), TossHeight, FallHeight, 1);
        sparkle.SetEmitting(true);
        this.SetLocalPosition(InsideArena(cachedTransform.position));
    }
}

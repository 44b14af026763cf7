using VexilEngine;

/// A rocket launcher lying on the stage: a full one from a hive, or the one the hero left behind.
public class TPParticleActor : TPPickup
{
    const int FewestFreshRockets = 25;
    const string AmmunitionKey = "Kind";

    /// Shows that it is nearly spent.
    public ParticleEmitter[] smoke;

    /// 0 for a fresh one, whose rockets are counted when it is picked up.
    int ammunition;

    public void Load(int rockets)
    {
        ammunition = rockets;
        smoke.SetEmitting(rockets > 0 && rockets <= TPStageEffect.LowAmmo);
    }

    public override void Save(TPSavedObject saved)
    {
        base.Save(saved);
        saved[AmmunitionKey] = ammunition;
    }

    public override void Restore(TPSavedObject saved, float height)
    {
        base.Restore(saved, height);
        Load(TPSaveKeys.ReadInt(saved.Key(AmmunitionKey), 0, TPStageEffect.MostAmmo));
    }

    protected override bool CanBeTakenBy(TPTag tag)
    {
        return tag == TPTag.Player && !TPGameState.counterEngaged && !TPPlayer.instance.stageEffect.enabled;
    }

    protected override void OnTouched()
    {
        int fresh = Random.Range(FewestFreshRockets, TPStageEffect.MostAmmo + 1);
        TPPlayer.instance.stageEffect.PickUp(ammunition > 0 ? ammunition : fresh);
        Load(0);
        Collect();
    }
}

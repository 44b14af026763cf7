using System.Collections;
using VexilEngine;

/// The spire of the stage: the director raises it, up to three wardens guard it, and it leaves items behind.
public class TPGaugeTriggerA : TPGaugeTrigger
{
    public const int NoPlace = -1;

    const int BombDamage = 12;
    /// The first spires of a game leave a bonus item for certain, the later ones a choice of items by chance.
    const int FirstSpires = 2;
    const int MostOfAnItemAbout = 2;
    const int MostBonusItemsAbout = 9;

    /// By slot: where it waits between two appearances.
    static readonly Vector3[] Homes =
    {
        new Vector3(0, 400, 0), new Vector3(900, 400, 900), new Vector3(-900, 400, 900),
        new Vector3(-900, 400, -900), new Vector3(900, 400, -900),
    };

    /// The posts of one, two and three wardens.
    static readonly Vector3[][] Formations =
    {
        new[] { Vector3.zero },
        new[] { new Vector3(52, 0, 32), new Vector3(-52, 0, -32) },
        new[] { new Vector3(0, 0, -60), new Vector3(52, 0, 32), new Vector3(-52, 0, 32) },
    };

    /// Three children, one for each warden to stand at.
    public Transform[] escortAnchors;
    /// The screen pictures of its indicator; see `TPGuiAnimator`.
    public GUITexture icon;
    public GUITexture ripple;
    public GUITexture warning;

    int slot;
    GameObject model;

    /// The director's trigger place that it stands at.
    public int Place { get; set; } = NoPlace;

    protected override int StartHitPoints => TPFrontEndMenu.gameMode.Choose(25, 30, 40);

    protected override float DrainDelay => 3;

    protected override float DrainPause => 6;

    /// The slot decides which wardens are its own.
    public void TakeSlot(int number)
    {
        slot = number;
        for (int i = 0; i < escortAnchors.Length; i++)
            Escort(i).home = escortAnchors[i];
    }

    /// The bomb has gone off.
    public void ForceEnd()
    {
        if (!captured && Indicator.onScreen)
            TakeDamage(BombDamage);
    }

    /// A spire in the middle of its destruction is saved as gone.
    public void Save(TPSavedObject saved)
    {
        saved.IsActive = !captured;
        if (captured)
            return;
        saved.SavePlace(cachedTransform);
        saved[TPSavedObject.Value] = HitPoints;
    }

    public void Restore(TPSavedObject saved)
    {
        transform.position = saved.PlaceAt(0);
        enabled = true;
        HitPoints = Mathf.Max(1, saved[TPSavedObject.Value]);
    }

    protected override TPGuiAnimator Appear()
    {
        model = TPObjectFactory.InstantiateUnder(TPResources.Model(TPTags.Spire), body);
        PlaceEscorts();
        TPGuiAnimator indicator = model.GetComponentInChildren<TPGuiAnimator>();
        indicator.marker = icon;
        indicator.ripple = ripple;
        indicator.warning = warning;
        return indicator;
    }

    protected override void Disappear() => Destroy(model);

    protected override IEnumerator Capture()
    {
        TPScoreReporter.CountCapture();
        TPDefeatRecords.Count(TPDefeatGroup.Spires);
        for (int i = 0; i < escortAnchors.Length; i++)
            Escort(i).enabled = false;
        yield return StartCoroutine(base.Capture());
        cachedTransform.position = Homes[slot];
    }

    protected override void OnExploded()
    {
        Vector3 position = cachedTransform.position;
        bool roomForBonus = TPItemDrops.BonusItemsAbout < MostBonusItemsAbout;
        if (TPDefeatRecords.SpiresThisGame <= FirstSpires)
        {
            if (roomForBonus)
                TPItemDrops.DropItemC(position);
            return;
        }
        if (TPFrontEndMenu.gameMode != TPGameMode.Easy)
            DropByChance(TPItemDrops.itemsA, 0.75f);
        DropByChance(TPItemDrops.itemsB, 0.7f);
        DropByChance(TPItemDrops.lifeItems, 0.7f);
        if (roomForBonus)
            TPItemDrops.DropItem(position, 0.25f);
    }

    void DropByChance(TPItemDrops.Group items, float chance)
    {
        if (items.InPlay < MostOfAnItemAbout && Random.Range(0f, 1f) < chance)
            items.Drop(cachedTransform.position);
    }

    TPEnemy5 Escort(int index) => (TPEnemy5)TPStageDirector.wardens[slot * escortAnchors.Length + index];

    void PlaceEscorts()
    {
        int count = Mathf.Max(1, Mathf.Min(TPGameState.tuning.escortCount, Formations.Length));
        for (int i = 0; i < count; i++)
        {
            escortAnchors[i].localPosition = Formations[count - 1][i];
            Escort(i).transform.position = escortAnchors[i].position;
            Escort(i).enabled = true;
        }
    }
}

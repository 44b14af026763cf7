using System.Collections;
using VexilEngine;

/// The spire of the stage: the director raises it, up to three wardens guard it, and it leaves items behind.
public class TPGaugeTriggerA : TPGaugeTrigger
{
    public const int NoPlace = -1;

    const int FlareDamage = 12;
    /// The first spires of a game leave a cog for certain, the later ones a choice of items by chance.
    const int FirstSpires = 2;
    const int MostOfAnItemAbout = 2;
    const int MostCogsAbout = 9;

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
    public Transform[] wardenPosts;
    /// The screen pictures of its indicator; see `TPGuiAnimator`.
    public GUITexture icon;
    public GUITexture ripple;
    public GUITexture warning;

    int slot;
    GameObject model;

    /// The director's place that it stands at.
    public int Place { get; set; } = NoPlace;

    protected override int StartHitPoints => TPFrontEndMenu.gameMode.Choose(25, 30, 40);

    protected override float DrainDelay => 3;

    protected override float DrainPause => 6;

    /// The slot decides which wardens are its own.
    public void TakeSlot(int number)
    {
        slot = number;
        for (int i = 0; i < wardenPosts.Length; i++)
            Warden(i).home = wardenPosts[i];
    }

    /// The flare has gone off.
    public void ForceEnd()
    {
        if (!captured && Indicator.onScreen)
            TakeDamage(FlareDamage);
    }

    /// A spire in the middle of its destruction is saved as gone.
    public void Save(TPSavedObject saved)
    {
        saved.IsActive = !captured;
        if (captured)
            return;
        saved.SavePlace(cachedTransform);
        saved[TPSavedObject.Value] = HitPoints;
        saved[TPSavedObject.Drained] = drained;
    }

    public void Restore(TPSavedObject saved)
    {
        transform.position = saved.PlaceAt(0);
        enabled = true;
        HitPoints = TPSaveKeys.ReadInt(saved.Key(TPSavedObject.Value), 1, StartHitPoints);
        drained = TPSaveKeys.ReadInt(saved.Key(TPSavedObject.Drained), 0, 2 * (int)TPGameState.GaugeMax);
    }

    protected override TPGuiAnimator Appear()
    {
        model = TPObjectFactory.InstantiateUnder(TPResources.Model(TPObjectNames.Spire), body);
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
        TPScoreReporter.CountBrokenSpire();
        TPDefeatRecords.Count(TPDefeatGroup.Spires);
        DismissEscorts();
        yield return StartCoroutine(base.Capture());
        cachedTransform.position = Homes[slot];
    }

    protected override void OnExploded()
    {
        Vector3 position = cachedTransform.position;
        bool roomForCog = TPItemDrops.CogsAbout < MostCogsAbout;
        if (TPDefeatRecords.SpiresThisGame <= FirstSpires)
        {
            if (roomForCog)
                TPItemDrops.DropItemC(position);
            return;
        }
        if (TPFrontEndMenu.gameMode != TPGameMode.Easy)
            DropByChance(TPItemDrops.domes, 0.75f);
        DropByChance(TPItemDrops.flares, 0.7f);
        DropByChance(TPItemDrops.hearts, 0.7f);
        if (roomForCog)
            TPItemDrops.DropItem(position, 0.25f);
    }

    void DropByChance(TPItemDrops.Group items, float chance)
    {
        if (items.InPlay < MostOfAnItemAbout && Random.Range(0f, 1f) < chance)
            items.Drop(cachedTransform.position);
    }

    TPEnemy5 Warden(int index) => (TPEnemy5)TPStageDirector.wardens[slot * wardenPosts.Length + index];

    /// Those that have been felled already are left to fall, and give their points.
    void DismissEscorts()
    {
        for (int i = 0; i < wardenPosts.Length; i++)
        {
            if (Warden(i).HitPoints > 0)
                Warden(i).enabled = false;
        }
    }

    /// Posts its wardens.
    void PlaceEscorts()
    {
        int count = Mathf.Max(1, Mathf.Min(TPGameState.tuning.escortCount, Formations.Length));
        for (int i = 0; i < count; i++)
        {
            wardenPosts[i].localPosition = Formations[count - 1][i];
            Warden(i).transform.position = wardenPosts[i].position;
            Warden(i).enabled = true;
        }
    }
}

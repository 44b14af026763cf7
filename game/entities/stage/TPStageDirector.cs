using VexilEngine;

/// Runs the stage: it owns the creatures and the spires, sends them in waves and keeps them in a suspended game.
/// Switching it off ends the waves and stills everything on the stage. In the tutorial it only holds the marker points.
public partial class TPStageDirector : MonoBehaviour
{
    const int MarkerPointCount = 7;
    const int SpireCount = 5;

    public static readonly TPEnemyPool mites = new TPEnemyPool(TPEnemyKind.Mite);
    public static readonly TPEnemyPool gulpers = new TPEnemyPool(TPEnemyKind.Gulper);
    public static readonly TPEnemyPool hives = new TPEnemyPool(TPEnemyKind.Hive);
    public static readonly TPEnemyPool hoppers = new TPEnemyPool(TPEnemyKind.Hopper);
    public static readonly TPEnemyPool wardens = new TPEnemyPool(TPEnemyKind.Warden);
    /// The spires.
    public static TPObjectRing<TPGaugeTriggerA> triggers = new TPObjectRing<TPGaugeTriggerA>();

    public static readonly TPEnemyPool[] pools = { mites, gulpers, hives, hoppers, wardens };
    static TPStageDirector instance;

    /// Eight, around the stage. The trickles and the rush use the first four.
    public Transform[] spawnPoints;
    /// Where spires may rise.
    public Transform[] triggerPlaces;
    /// The speed of the walk clips on easy, normal and hard.
    public float[] animationSpeeds = { 1, 1.1f, 1.2f };

    Transform[] markerPoints;

    /// What the player is steering, and so what everything is after.
    public static Transform target
    {
        get
        {
            switch (TPGameState.counterMode)
            {
                case TPCounterMode.Walker: return TPGameState.counterItemB.transform;
                case TPCounterMode.Skimmer: return TPGameState.counterItemA.transform;
                default: return TPGameState.heroTransform;
            }
        }
    }

    public static float animationSpeed
    {
        get
        {
            float[] speeds = instance.animationSpeeds;
            return TPFrontEndMenu.gameMode.Choose(speeds[0], speeds[1], speeds[2]);
        }
    }

    /// One of the points on the stage that creatures head for while they are out of view.
    public static Transform RandomMarkerPoint() => instance.markerPoints[Random.Range(0, MarkerPointCount)];

    /// The flare: strikes everything in view but the wardens.
    public static void DefeatAllEnemies()
    {
        foreach (TPEnemyPool pool in pools)
            pool.DefeatAllActive();
        triggers.ForEachActive(spire => spire.ForceEnd());
        TPStageObjects.ResetWanderers();
    }

    void Awake()
    {
        instance = this;
        TPDefeatRecords.LoadRecords();
        markerPoints = new Transform[MarkerPointCount];
        for (int i = 0; i < MarkerPointCount; i++)
            markerPoints[i] = TPScene.Find<Transform>(TPSaveKeys.Indexed(TPObjectNames.MarkerPoint, i));
        if (TPInGameMenu.tutorialMode)
            return;

        foreach (TPEnemyPool pool in pools)
            pool.FindEnemies();
        triggers = new TPObjectRing<TPGaugeTriggerA>(TPObjectNames.Spire, SpireCount);
        for (int slot = 0; slot < SpireCount; slot++)
            triggers[slot].TakeSlot(slot);
    }

    void Start()
    {
        if (TPInGameMenu.tutorialMode)
            return;
        if (TPGameState.resuming)
            RestoreStage();
        if (TPFrontEndMenu.gameMode != TPGameMode.None)
            StartCoroutine(OpeningSchedule());
    }

    void OnDisable() => StopAll();

    void StopAll()
    {
        StopAllCoroutines();
        foreach (TPEnemyPool pool in pools)
            pool.DisableAll();
        triggers.DisableAll();
    }
}

using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// The achievements that are earned in one go.
public enum TPAchievement
{
    /// A good score without the gauge ever falling below half.
    SteadyFlame = 756232,
    /// Five vehicles boarded in one game.
    Joyrider = 756242,
    /// A high score on hard without a hit, an item or a vehicle.
    Untouched = 756252,
    /// A good score on normal with few shots.
    Marksman = 756262,
    /// A long ride in the skimmer.
    LongRide = 756272,
    /// The walker lost to a spire while its beam was recharging.
    LastStand = 756282,
    /// Four spires in a short time.
    Demolition = 756292,
}

/// Unlocks achievements at the social service: single feats as they happen, and three tiers for the lifetime number
/// of defeats in each of five families.
public class TPScoreReporter : MonoBehaviour
{
    /// Seconds in the skimmer that earn `LongRide`.
    public const float LongRideTime = 90;

    const int SteadyFlameScore = 6000;
    const int SteadyFlameGauge = 52;
    const int JoyriderRides = 5;
    const int UntouchedScore = 10000;
    const int MarksmanScore = 6000;
    const int MarksmanShots = 800;
    /// So many spires within so many seconds.
    const int DemolitionSpires = 4;
    const float DemolitionTime = 81;
    const float AnnouncementTime = 4;
    const float TierInterval = 10;
    const int TierCount = 3;
    const int FlagSet = 1;
    const int FlagClear = 2;

    /// Each tier asks for ten times the defeats of the one before, and its id is ten higher.
    sealed class Family
    {
        public TPDefeatGroup group;
        public int firstThreshold;
        public long firstId;
        /// Tiers unlocked so far.
        public int tier;

        public int Threshold => firstThreshold * (int)System.Math.Pow(10, tier);
        public long Id => firstId + 10 * tier;
    }

    static readonly Family[] families =
    {
        new Family { group = TPDefeatGroup.Mites, firstThreshold = 1000, firstId = 582292 },
        new Family { group = TPDefeatGroup.Gulpers, firstThreshold = 100, firstId = 582352 },
        new Family { group = TPDefeatGroup.Hives, firstThreshold = 300, firstId = 582382 },
        new Family { group = TPDefeatGroup.Hoppers, firstThreshold = 250, firstId = 582322 },
        new Family { group = TPDefeatGroup.Spires, firstThreshold = 100, firstId = 582412 },
    };

    /// Cleared by any hit, item or vehicle.
    public static bool itemFreeRun;
    public static int shotCount;

    static TPScoreReporter instance;
    /// The gauge has never been below `SteadyFlameGauge`.
    static bool gaugeFlag;
    /// Vehicles boarded in this game.
    static int engagementCount;

    /// Announces `Demolition`; may be left empty.
    public GUIText resultText;

    /// When the latest spires were broken, as far as they count toward `Demolition`.
    readonly Queue<float> spireTimes = new Queue<float>();

    public static void Report(TPAchievement achievement)
    {
        Debug.Log("Achievement earned: " + achievement);
        Parlane.UnlockAchievement((long)achievement);
        if (achievement == TPAchievement.Demolition && instance.resultText != null)
            instance.StartCoroutine(instance.Announce("Demolition!"));
    }

    public static void WatchGauge() => gaugeFlag &= TPGameState.gauge >= SteadyFlameGauge;

    public static void CountRide()
    {
        itemFreeRun = false;
        if (++engagementCount == JoyriderRides)
            Report(TPAchievement.Joyrider);
    }

    public static void CountBrokenSpire()
    {
        Queue<float> times = instance.spireTimes;
        times.Enqueue(Time.time);
        if (times.Count < DemolitionSpires || Time.time - times.Dequeue() > DemolitionTime)
            return;
        times.Clear();
        Report(TPAchievement.Demolition);
    }

    /// The achievements that only a finished game can earn.
    public static void ReportResult()
    {
        int score = TPGameState.score;
        if (gaugeFlag && score >= SteadyFlameScore)
            Report(TPAchievement.SteadyFlame);
        if (TPFrontEndMenu.gameMode == TPGameMode.Hard && itemFreeRun && score >= UntouchedScore)
            Report(TPAchievement.Untouched);
        if (TPFrontEndMenu.gameMode == TPGameMode.Normal && shotCount <= MarksmanShots && score >= MarksmanScore)
            Report(TPAchievement.Marksman);
    }

    /// The tiers, which outlast every game.
    public static void SaveState()
    {
        for (int i = 0; i < families.Length; i++)
            PlayerPrefs.SetInt(TPSaveKeys.AchievementTier(i + 1), families[i].tier);
    }

    /// The progress of the running game.
    public static void SaveFlags()
    {
        PlayerPrefs.SetInt(TPSaveKeys.ReporterGaugeFlag, gaugeFlag ? FlagSet : FlagClear);
        PlayerPrefs.SetInt(TPSaveKeys.ReporterItemFreeFlag, itemFreeRun ? FlagSet : FlagClear);
        PlayerPrefs.SetInt(TPSaveKeys.ReporterCounterA, engagementCount);
        PlayerPrefs.SetInt(TPSaveKeys.ReporterCounterB, shotCount);
    }

    void Awake()
    {
        instance = this;
        bool fresh = !TPGameState.resuming;
        gaugeFlag = fresh || PlayerPrefs.GetInt(TPSaveKeys.ReporterGaugeFlag) == FlagSet;
        itemFreeRun = fresh || PlayerPrefs.GetInt(TPSaveKeys.ReporterItemFreeFlag) == FlagSet;
        engagementCount = fresh ? 0 : PlayerPrefs.GetInt(TPSaveKeys.ReporterCounterA);
        shotCount = fresh ? 0 : PlayerPrefs.GetInt(TPSaveKeys.ReporterCounterB);
        for (int i = 0; i < families.Length; i++)
            families[i].tier = TPSaveKeys.ReadInt(TPSaveKeys.AchievementTier(i + 1), 0, TierCount);
    }

    void Start() => StartCoroutine(TierProgram());

    static IEnumerator TierProgram()
    {
        while (true)
        {
            yield return new WaitForSeconds(TierInterval);
            if (Parlane.IsOnline())
                UnlockNextTiers();
        }
    }

    static void UnlockNextTiers()
    {
        foreach (Family family in families)
        {
            if (family.tier == TierCount || TPDefeatRecords.Lifetime(family.group) < family.Threshold)
                continue;
            Parlane.UnlockAchievement(family.Id);
            family.tier++;
        }
    }

    IEnumerator Announce(string text)
    {
        resultText.text = text;
        yield return new WaitForSeconds(AnnouncementTime);
        resultText.text = "";
    }
}

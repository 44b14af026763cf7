using System.Globalization;
using VexilEngine;

/// The keys of the preference store, which holds everything the game keeps. Stored games rely on these texts.
/// The objects of a suspended game have keys built by `TPSavedObject`.
public static class TPSaveKeys
{
    /// Whether there is a suspended game; see `TPGameState.HasSuspendedGame`.
    public const string SavedGameStatus = "SavedGameStatus";
    public const string Volume = "Volume";
    public const string ScreenOrientation = "ScreenOrientation";
    public const string GuideDisplay = "GuideDisplay";
    /// The edge markers of creatures, and those of items.
    public const string OptionA = "OptionA";
    public const string OptionB = "OptionB";
    public const string ControlLayout = "ControlLayout";
    /// 2 once the front end's options have been confirmed.
    public const string FrontEndFlag = "FrontEndFlag";
    /// 1 once the player no longer needs to be pointed to the tutorial.
    public const string MenuHintDone = "MenuHintDone";
    public const string GamesStarted = "GamesStarted";

    public const string ReporterGaugeFlag = "ReporterGaugeFlag";
    public const string ReporterItemFreeFlag = "ReporterItemFreeFlag";
    /// Vehicles boarded and shots aimed.
    public const string ReporterCounterA = "ReporterCounterA";
    public const string ReporterCounterB = "ReporterCounterB";

    public const string SavedGameMode = "SavedGameMode";
    /// A `TPCounterMode`.
    public const string SavedStage = "SavedStage";
    public const string SavedPhase = "SavedPhase";
    /// Missing in older games, which then start their phase afresh.
    public const string SavedPhaseTime = "SavedPhaseTime";
    /// A `TPWeapon`. Missing in older games, which then start with the first one.
    public const string SavedWeapon = "SavedWeapon";
    public const string SavedScore = "SavedScore";
    public const string SavedLives = "SavedLives";
    /// With what fallen spires have yet to give back. Written as a float; only its whole part is read back.
    public const string SavedGauge = "SavedGauge";
    /// Cogs, domes and flares held.
    public const string SavedDigitCount = "SavedDigitCount";
    public const string SavedItemACount = "SavedItemACount";
    public const string SavedItemBCount = "SavedItemBCount";
    /// The beam, the walker's hull, the boost and the skimmer's hull.
    public const string SavedGaugeA = "SavedGaugeA";
    public const string SavedGaugeB = "SavedGaugeB";
    public const string SavedGaugeC = "SavedGaugeC";
    public const string SavedGaugeD = "SavedGaugeD";
    /// The launcher's rockets, and whether it is carried (1) or not (2).
    public const string SavedEffectState = "SavedEffectState";
    public const string SavedEffectFlag = "SavedEffectFlag";
    /// Seconds since the last spire was raised.
    public const string SavedDirectorValue = "SavedDirectorValue";

    // These belong to the format, but a restore works them out from the objects instead.
    public const string SavedItemAInPlay = "SavedItemAInPlay";
    public const string SavedItemBInPlay = "SavedItemBInPlay";
    public const string SavedDropBCount = "SavedDropBCount";
    public const string SavedLifeItemsDropped = "SavedLifeItemsDropped";
    public const string SavedDropsOut = "SavedDropsOut";
    public const string SavedBurstRingAIndex = "SavedBurstRingAIndex";
    public const string SavedBurstRingBIndex = "SavedBurstRingBIndex";
    public const string SavedLandingRingIndex = "SavedLandingRingIndex";

    /// Ranks count from 1.
    public static string RecordScore(int rank) => Indexed("RecordScore", rank);

    public static string ModeRecord(TPGameMode mode, int rank) => Indexed(Indexed("Mode", (int)mode) + "Record", rank);

    public static string LifetimeTotal(TPDefeatGroup group) => Indexed("LifetimeTotal", (int)group);

    /// Families count from 1.
    public static string AchievementTier(int family) => Indexed("AchievementTier", family);

    /// Whether a spire stands at one of the director's places.
    public static string DirectorFlag(int place) => Indexed("DirectorFlag", place);

    public static string Indexed(string prefix, int index) => prefix + index.ToString(CultureInfo.InvariantCulture);

    /// The store may hold anything, so every value that steers the game is read within limits.
    public static int ReadInt(string key, int min, int max) => Mathf.Max(min, Mathf.Min(PlayerPrefs.GetInt(key), max));

    public static float ReadFloat(string key, float min, float max)
    {
        float value = PlayerPrefs.GetFloat(key);
        return Mathf.Clamp(float.IsNaN(value) ? 0 : value, min, max);
    }
}

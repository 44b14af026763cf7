using System;
using VexilEngine;

/// What a defeat is counted under. The players' records are stored by its number, so a new one goes last.
public enum TPDefeatGroup
{
    /// With the tutorial's drones.
    Mites,
    Gulpers,
    Hives,
    Hoppers,
    Wardens,
    Spires,
}

/// Counts defeats, in this game and over all games. A long run of them without a drop makes a drop more likely.
public static class TPDefeatRecords
{
    public static readonly int GroupCount = Enum.GetNames(typeof(TPDefeatGroup)).Length;

    /// For mites, gulpers, hives and hoppers: this many defeats raise the group's drop chance by this much.
    static readonly int[] bonusThresholds = { 30, 3, 5, 5 };
    static readonly float[] bonusSteps = { 0.01f, 0.1f, 0.05f, 0.05f };

    /// Defeats that have not been moved to the totals yet.
    static readonly int[] defeatCounts = new int[GroupCount];
    static readonly int[] defeatTotals = new int[GroupCount];

    public static void Count(TPDefeatGroup group) => defeatCounts[(int)group]++;

    public static int SpiresThisGame => defeatCounts[(int)TPDefeatGroup.Spires];

    public static int Lifetime(TPDefeatGroup group) => defeatTotals[(int)group] + defeatCounts[(int)group];

    public static void LoadRecords()
    {
        for (TPDefeatGroup group = 0; (int)group < GroupCount; group++)
        {
            defeatCounts[(int)group] = 0;
            defeatTotals[(int)group] = PlayerPrefs.GetInt(TPSaveKeys.LifetimeTotal(group));
        }
    }

    /// Wardens have no lifetime record.
    public static void SaveRecords()
    {
        for (TPDefeatGroup group = 0; (int)group < GroupCount; group++)
        {
            if (group != TPDefeatGroup.Wardens)
                PlayerPrefs.SetInt(TPSaveKeys.LifetimeTotal(group), Lifetime(group));
        }
    }

    /// Trades one threshold of defeats in each group for a better drop chance.
    public static void GrantDropBonuses()
    {
        for (int group = 0; group < bonusThresholds.Length; group++)
        {
            if (defeatCounts[group] < bonusThresholds[group])
                continue;
            defeatCounts[group] -= bonusThresholds[group];
            defeatTotals[group] += bonusThresholds[group];
            if (TPItemDrops.BelowDropLimit)
                TPItemDrops.dropBonus[group] += bonusSteps[group];
        }
    }
}

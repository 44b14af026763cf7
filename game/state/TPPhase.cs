using System;

/// How one kind of creature arrives during a phase.
[Serializable]
public class TPWave
{
    /// The most on the stage at once.
    public int maxActive;
    /// Spawn attempts in one burst of the trickle, and the seconds between two bursts.
    public int trickleSize;
    public float trickleWait;
    /// Spawn attempts in a group. Gulpers never come in groups.
    public int groupSize;
    /// The chance, from 0 to 1, that a defeat drops a cog.
    public float dropChance;
}

/// One row of the difficulty curve. The default is the tutorial's: no waves and no drops.
[Serializable]
public class TPPhase
{
    /// In seconds.
    public int duration;

    public TPWave mites = new TPWave();
    public TPWave gulpers = new TPWave();
    public TPWave hives = new TPWave();
    public TPWave hoppers = new TPWave();
    /// Seconds between two groups.
    public float groupInterval;
    /// A gulper of the trickle arrives this grown; the maximum is exclusive.
    public int size2Min;
    public int size2Max;
    /// The mites' speed, in units per second.
    public float enemy6Speed = 48;

    /// The most spires standing at once, and the seconds between two attempts to raise one.
    public int maxTriggers;
    public float triggerInterval = 40;
    /// Wardens for each spire, from 1 to 3.
    public int escortCount = 1;
    /// Gauge points that a spire takes in one cycle.
    public int drainSteps = 6;

    /// Defeats drop cogs only while fewer than this many are held or lying about.
    public int dropLimit;
}

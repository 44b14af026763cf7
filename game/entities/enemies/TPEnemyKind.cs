using System;
using VexilEngine;

/// The numbers in which the kinds of creature differ.
public sealed class TPEnemyKind
{
    public static readonly TPEnemyKind Mite = new TPEnemyKind
    {
        name = "Mite", keyPrefix = "Enemy6", poolSize = 25, group = TPDefeatGroup.Mites,
        wave = phase => phase.mites, points = 5, hitPoints = new[] { 1, 1, 2 },
        triggerCentre = new Vector3(0, 2, -1), triggerRadius = 6, parkPosition = new Vector3(-400, 400, -400),
        recoilDistance = 55, shortestPull = 0.6f, longestPull = 1.2f,
    };

    public static readonly TPEnemyKind Gulper = new TPEnemyKind
    {
        name = "Gulper", keyPrefix = "Enemy2", poolSize = 3, group = TPDefeatGroup.Gulpers,
        wave = phase => phase.gulpers, points = 40, hitPoints = new[] { 5, 7, 8 },
        parkPosition = new Vector3(400, 400, 400),
        speed = 46, shoveDistance = 45, shortestPull = 0.9f, longestPull = 1.3f,
    };

    public static readonly TPEnemyKind Hive = new TPEnemyKind
    {
        name = "Hive", keyPrefix = "Enemy3", poolSize = 4, group = TPDefeatGroup.Hives,
        wave = phase => phase.hives, points = 15, hitPoints = new[] { 6, 9, 10 },
        parkPosition = new Vector3(-200, 300, 200),
        speed = 44, recoilDistance = 45, shoveDistance = 40, shortestPull = 0.8f, longestPull = 1.4f,
    };

    public static readonly TPEnemyKind Hopper = new TPEnemyKind
    {
        name = "Hopper", keyPrefix = "Enemy4", poolSize = 3, group = TPDefeatGroup.Hoppers,
        wave = phase => phase.hoppers, points = 20, hitPoints = new[] { 5, 6, 7 },
        triggerCentre = new Vector3(0, 8, 0), triggerRadius = 8, parkPosition = new Vector3(-400, 350, -300),
        speed = 56, turnRate = 4, aimSpread = 8, recoilDistance = 50, shoveDistance = 45,
        shortestPull = 0.6f, longestPull = 1.1f,
    };

    public static readonly TPEnemyKind Warden = new TPEnemyKind
    {
        name = "Warden", keyPrefix = "Enemy5", poolSize = 15, group = TPDefeatGroup.Wardens,
        points = 35, hitPoints = new[] { 4, 4, 6 }, parkPosition = new Vector3(-100, 200, -100),
        speed = 60, recoilDistance = 40, shoveDistance = 40,
    };

    /// Of its model, and of its objects before their slot number.
    public string name;
    /// Of its keys in a suspended game.
    public string keyPrefix;
    public int poolSize;
    public TPDefeatGroup group;
    /// Picks the kind's column of a phase. Null for wardens, which come with the spires.
    public Func<TPPhase, TPWave> wave;
    public int points;
    /// On easy, normal and hard.
    public int[] hitPoints;

    public Vector3 triggerCentre = new Vector3(0, 10, 0);
    public float triggerRadius = 10;
    public Vector3 parkPosition;

    /// In units per second. The mites' speed belongs to the phase.
    public float speed;
    /// The share of the angle to its target that it turns per second.
    public float turnRate = 3;
    /// It heads for a point up to this far beside its target.
    public float aimSpread = 10;
    /// How far it is thrown by the shop's blast, and by a vehicle that nudges it.
    public float recoilDistance;
    public float shoveDistance;
    /// The bounds, in seconds, of the time the dome takes to pull it in.
    public float shortestPull;
    public float longestPull;

    public TPWave CurrentWave => wave(TPGameState.tuning);

    public int StartHitPoints => TPFrontEndMenu.gameMode.Choose(hitPoints[0], hitPoints[1], hitPoints[2]);
}

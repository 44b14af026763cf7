using VexilEngine;

/// The numbers that more than one script goes by. What concerns a single class stays with that class.
public partial class TPGameState
{
    public const float ArenaHalfSize = 575;
    public const float GaugeMax = 108;
    /// The full length of a vehicle's hull, boost and beam gauges.
    public const int VehicleGaugeMax = 108;

    // `levels/Hud.yaml` has a heart for each life, and a picture for each number of domes, flares and cogs.
    public const int MostLives = 3;
    /// Of domes, and of flares.
    public const int MostItems = 3;
    public const int MostFlaresWhenEasy = 5;
    public const int MostCogs = 8;
    public const int MostTurrets = 2;

    // In units per second.
    public const float HeroSpeed = 100;
    public const int SkimmerSpeed = 160;
    public const int WalkerSpeed = 90;
    public const float BoltSpeed = 250;

    /// Hit points taken by a bullet, a rocket, the flare and an exploding spire.
    public const int HitDamage = 1;
    public const int HeavyDamage = 6;
    public const int ScreenBlastDamage = 5;
    public const int CrushDamage = 12;
    /// The beam takes `FireDamage` hit points every `FireInterval` seconds.
    public const int FireDamage = 1;
    public const float FireInterval = 0.1f;

    // In seconds.
    public const float BlastKnockTime = 0.6f;
    /// How long the dome stands.
    public const float ShelterDuration = 12;
    /// The shortest time between two shots of the skimmer.
    public const float FollowCooldown = 0.1f;

    /// Where shadows wait while their owner is off the stage.
    public static readonly Vector3 HidePosition = new Vector3(0, 500, 0);
}

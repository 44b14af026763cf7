/// The sound bank's clips. Each is loaded from "Sounds/" followed by its name, so `project.yaml` must list it there.
public enum TPSound
{
    SkimmerShot,
    Step,
    TurretShot,
    BeamRefill,
    /// A charge going off, or a warden fizzling out.
    Spark,
    Life,
    Pickup,
    MiteDefeat,
    MiteHit,
    GulperEat,
    GulperWindUp,
    GulperHit,
    GulperDash,
    GulperDefeat,
    HiveDefeat,
    HiveHit,
    HopperDefeat,
    WardenHit,
    SpireHit,
    SpireHum,
    SpireBlast,
    AlarmHigh,
    AlarmLow,
    /// A rocket or a wisp setting off, and bursting.
    RocketLaunch,
    RocketBurst,
    FlareBlast,
    Pulse,
    Boost,
}

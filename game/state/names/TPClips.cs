/// The names of the animation clips. Models that do the same thing use the same name for it.
public static class TPClips
{
    public const string Idle = "Idle";
    public const string Walk = "Walk";
    public const string Hit = "Hit";
    public const string Defeat = "Defeat";

    // The hero.
    public const string Run = "Run";
    public const string BlastHit = "BlastHit";
    public const string UseItem = "UseItem";
    public const string End = "End";
    public const string LauncherIdle = "LauncherIdle";
    public const string LauncherAim = "LauncherAim";
    public const string LauncherEnd = "LauncherEnd";

    // The gulper, the hive and the hopper.
    public const string Eat = "Eat";
    public const string Charge = "Charge";
    public const string Release = "Release";
    public const string Jump = "Jump";

    // The skimmer and the walker.
    public const string Cruise = "Cruise";
    public const string Boost = "Boost";
    public const string BoostStart = "BoostStart";
    public const string BoostEnd = "BoostEnd";
    public const string Beam = "Beam";

    static readonly string[] AimClips = { "Aim1", "Aim2", "Aim3" };

    /// The hero's pose for a weapon, which also points the muzzles.
    public static string Aim(TPWeapon weapon) => AimClips[weapon - TPWeapon.Twin];
}

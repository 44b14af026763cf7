/// The objects that scripts find by name. Those marked with a count are prefixes, followed by a slot number from 0.
/// The creatures' names are in `TPEnemyKind`.
public static class TPObjectNames
{
    // In the stage and in the tutorial.
    public const string Player = "Player";
    public const string Walker = "Walker";
    public const string Skimmer = "Skimmer";
    public const string Turret = "Turret"; // 2
    public const string CameraRig = "MainCameraRig";
    public const string StageManager = "StageManager";
    public const string MarkerPoint = "MarkerPoint"; // 7
    public const string MusicObject = "MusicObject"; // 6
    public const string RightMuzzle = "RightMuzzle";
    public const string LeftMuzzle = "LeftMuzzle";
    public const string SkimmerMuzzle = "SkimmerMuzzle";
    public const string RightBullet = "RightBullet"; // 20
    public const string LeftBullet = "LeftBullet"; // 20
    public const string Bolt = "Bolt"; // 20
    public const string Lob = "Lob"; // 5
    public const string Charge = "Charge"; // 10
    public const string Dome = "Dome";
    public const string Flare = "Flare";
    /// The dome's field, the burst of a lob, and the remains of small creatures.
    public const string PropEffect = "PropEffect";
    public const string MarkerBurst = "MarkerBurst"; // 3
    public const string GroundBurstA = "GroundBurstA"; // 15

    // In the stage only.
    public const string Spire = "Spire"; // 5
    public const string Wisp = "Wisp"; // 12
    public const string Rocket = "Rocket"; // 10
    /// The remains of gulpers and of tall creatures, and the flashes of wisps and of rockets.
    public const string GroundBurstB = "GroundBurstB"; // 3
    public const string GroundBurstC = "GroundBurstC"; // 6
    public const string FacingFlashA = "FacingFlashA"; // 10
    public const string FacingFlashB = "FacingFlashB"; // 4
    public const string CogPickup = "BonusItemObject"; // 9
    public const string DomePickup = "ItemAObject"; // 6
    public const string FlarePickup = "ItemBObject"; // 6
    public const string HeartPickup = "LifeItemObject"; // 6
    public const string LauncherPickup = "DropActorObject"; // 3
}

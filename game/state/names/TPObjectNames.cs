/// The objects that scripts find by name. Those marked with a count are prefixes, followed by a slot number from 0.
/// The hero, the vehicles and the enemies are named after their tags; see `TPTags`.
public static class TPObjectNames
{
    // In the stage and in the tutorial.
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
    public const string Bomb = "Bomb";
    public const string PropEffect = "PropEffect";
    public const string MarkerBurst = "MarkerBurst"; // 3
    public const string GroundBurstA = "GroundBurstA"; // 15

    // In the stage only.
    public const string GroundBurstB = "GroundBurstB"; // 3
    public const string GroundBurstC = "GroundBurstC"; // 6
    public const string FacingFlashA = "FacingFlashA"; // 10
    public const string FacingFlashB = "FacingFlashB"; // 4
    public const string BonusItem = "BonusItemObject"; // 9
    public const string ItemA = "ItemAObject"; // 6
    public const string ItemB = "ItemBObject"; // 6
    public const string LifeItem = "LifeItemObject"; // 6
    public const string LauncherPickup = "DropActorObject"; // 3
}

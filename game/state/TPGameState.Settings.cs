using VexilEngine;

// Settings are stored as these numbers; 0 in the store means "never set".

public enum TPOption
{
    On = 1,
    Off = 2,
}

public enum TPOrientation
{
    LandscapeRight = 1,
    LandscapeLeft = 2,
}

/// How the weapon is chosen.
public enum TPControlLayout
{
    CycleButton = 1,
    ThreeButtons = 2,
}

/// The player's settings.
public partial class TPGameState
{
    /// From 0 to 1, for sounds and music alike.
    public static float volume = 0.5f;
    public static TPOrientation orientationSetting = TPOrientation.LandscapeRight;
    /// The pads for thumbs.
    public static TPOption guideDisplay = TPOption.Off;
    /// The edge markers of creatures and spires.
    public static TPOption markerMode = TPOption.On;
    /// The edge markers of items.
    public static TPOption showMarkers = TPOption.On;
    /// Which weapon buttons the HUD has.
    public static TPControlLayout modeSelectStyle = TPControlLayout.CycleButton;

    public static bool showPadZones => guideDisplay == TPOption.On;

    /// A resumed game starts as loud as it was left.
    public static float StartVolume => resuming ? TPSaveKeys.ReadFloat(TPSaveKeys.Volume, 0, 1) : volume;

    public static void SaveSettings()
    {
        PlayerPrefs.SetFloat(TPSaveKeys.Volume, volume);
        PlayerPrefs.SetInt(TPSaveKeys.ScreenOrientation, (int)orientationSetting);
        PlayerPrefs.SetInt(TPSaveKeys.GuideDisplay, (int)guideDisplay);
        PlayerPrefs.SetInt(TPSaveKeys.OptionA, (int)markerMode);
        PlayerPrefs.SetInt(TPSaveKeys.OptionB, (int)showMarkers);
        PlayerPrefs.SetInt(TPSaveKeys.ControlLayout, (int)modeSelectStyle);
    }
}

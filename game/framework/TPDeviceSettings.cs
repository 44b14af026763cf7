using System;
using VexilEngine;

/// Settings and single instances that outlive every level.
public static class TPDeviceSettings
{
    /// The device generations that count as old and slow.
    static readonly int[] LegacyGenerations = { 1, 2, 4, 5 };

    /// The level that the loading screen loads.
    public static string loadLevelName = "FrontEnd";
    /// The first instance keeps this slot.
    public static TPPersistentObject persistentObject;

    /// Raised in this order when the application is paused, loses the focus or quits.
    public static event Action suspendEvent1 = IgnoreEvent;
    public static event Action suspendEvent2 = IgnoreEvent;
    /// Free for scripts to share; the framework never raises them.
    public static Action extraEvent1 = IgnoreEvent;
    public static Action extraEvent2 = IgnoreEvent;

    /// The tilt, in degrees, that a calibrated `TPTiltInput` reads as level.
    public static float tiltNeutral = -40;
    public static bool invertTilt;
    public static bool legacyDevice;

    // The newest instance takes each of these slots and destroys the one before it.
    public static TPTiltInput tiltInput;
    public static TPTouchInput touchInput;
    public static TPObjectSuper resourceSoundPlayer;
    public static TPObjectSuper mainSoundPlayer;
    public static TPObjectSuper altSoundPlayer;

    /// The sound players' volume for clips loaded from the resources.
    public static float resourceClipVolume = 1;
    /// Their volume for clips assigned in the level.
    public static float clipVolume = 1;

    /// Keeps the screen awake and stops the on-screen keyboard from rotating.
    public static void ApplyFixedSettings()
    {
        iPhoneKeyboard.autorotateToPortrait = false;
        iPhoneKeyboard.autorotateToPortraitUpsideDown = false;
        iPhoneKeyboard.autorotateToLandscapeLeft = false;
        iPhoneKeyboard.autorotateToLandscapeRight = false;
        iPhoneSettings.screenCanDarken = false;
    }

    public static void AllowScreenDimming() => iPhoneSettings.screenCanDarken = true;

    public static void DetectDevice() =>
        legacyDevice = Array.IndexOf(LegacyGenerations, (int)iPhoneSettings.generation) >= 0;

    internal static void RaiseSuspension()
    {
        suspendEvent1();
        suspendEvent2();
    }

    static void IgnoreEvent() { }
}

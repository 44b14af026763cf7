using System;
using System.Collections.Generic;
using VexilEngine;
using static TPGameState;

/// The five switches and the volume slider, as the front end and the pause panel both offer them. A change takes effect
/// at once, and a switch is also stored at once.
[Serializable]
public class TPSettingsControls
{
    public TPToggle orientation;
    public TPToggle guides;
    /// The edge markers of creatures, and those of items.
    public TPToggle optionA;
    public TPToggle optionB;
    public TPToggle layout;
    public TPVolumeSlider slider;

    public TPToggle[] Toggles => new[] { orientation, guides, optionA, optionB, layout };

    public List<GUITexture> Pictures
    {
        get
        {
            var pictures = new List<GUITexture> { slider.label, slider.track.picture, slider.levelPicture };
            foreach (TPToggle toggle in Toggles)
                pictures.AddRange(toggle.Pictures);
            return pictures;
        }
    }

    /// Reads the switches from the store. Anything but a stored second value counts as the first.
    public static void LoadSwitches()
    {
        orientationSetting = (TPOrientation)ReadSwitch(TPSaveKeys.ScreenOrientation);
        // Thumbs are the exception, so they have to ask for their pads.
        bool asksForPads = PlayerPrefs.GetInt(TPSaveKeys.GuideDisplay) == (int)TPOption.On;
        guideDisplay = asksForPads ? TPOption.On : TPOption.Off;
        markerMode = (TPOption)ReadSwitch(TPSaveKeys.OptionA);
        showMarkers = (TPOption)ReadSwitch(TPSaveKeys.OptionB);
        modeSelectStyle = (TPControlLayout)ReadSwitch(TPSaveKeys.ControlLayout);
        ApplyOrientation();
    }

    public void Show()
    {
        orientation.Show(orientationSetting == TPOrientation.LandscapeRight);
        guides.Show(guideDisplay == TPOption.On);
        optionA.Show(markerMode == TPOption.On);
        optionB.Show(showMarkers == TPOption.On);
        layout.Show(modeSelectStyle == TPControlLayout.CycleButton);
        slider.Show();
    }

    /// Makes the switches work, and the slider for the arrow keys. `changed` runs after each change.
    public void AddTo(TPButtonSet buttons, Func<bool> isLive, Action changed)
    {
        Action<TPToggle, Action> add = (toggle, flip) => buttons.Add(toggle, () =>
        {
            flip();
            Show();
            changed();
        }, isLive);

        add(orientation, FlipOrientation);
        add(guides, () => guideDisplay = (TPOption)Flip((int)guideDisplay, TPSaveKeys.GuideDisplay));
        add(optionA, () => markerMode = (TPOption)Flip((int)markerMode, TPSaveKeys.OptionA));
        add(optionB, () => showMarkers = (TPOption)Flip((int)showMarkers, TPSaveKeys.OptionB));
        add(layout, () => modeSelectStyle = (TPControlLayout)Flip((int)modeSelectStyle, TPSaveKeys.ControlLayout));
        buttons.Add(slider.track, steps =>
        {
            slider.Change(steps);
            changed();
        }, isLive);
    }

    /// Gives this frame's touches to the slider, except those that hold one of the buttons.
    public void DragSlider(TPButtonSet buttons)
    {
        for (int i = 0; i < Input.touchCount; i++)
        {
            if (!buttons.IsHeldBy(Input.GetTouch(i)))
                slider.Handle(Input.GetTouch(i));
        }
    }

    static int ReadSwitch(string key) => PlayerPrefs.GetInt(key) == 2 ? 2 : 1;

    static int Flip(int value, string key)
    {
        int other = value == 1 ? 2 : 1;
        PlayerPrefs.SetInt(key, other);
        return other;
    }

    static void FlipOrientation()
    {
        orientationSetting = (TPOrientation)Flip((int)orientationSetting, TPSaveKeys.ScreenOrientation);
        ApplyOrientation();
    }

    static void ApplyOrientation()
    {
        bool left = orientationSetting == TPOrientation.LandscapeLeft;
        iPhoneSettings.screenOrientation = left ? ScreenOrientation.LandscapeLeft : ScreenOrientation.LandscapeRight;
    }
}

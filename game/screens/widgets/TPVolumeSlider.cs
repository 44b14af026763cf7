using System;
using System.Collections.Generic;
using VexilEngine;

/// The volume control: a track of ten steps, and a badge with the step that rides above the finger while it drags.
[Serializable]
public class TPVolumeSlider
{
    const int LoudestStep = 9;
    // In pixels.
    const float TrackStart = 200;
    const float StepWidth = 26;
    /// Over a finger further right, the badge would leave the screen.
    const float RightmostBadge = 438;
    static readonly Vector2 BadgeHome = new Vector2(406, 183);
    static readonly Vector2 BadgeOverFinger = new Vector2(-20, 188);
    static readonly Vector2 BubbleOverFinger = new Vector2(-25, 178);

    public TPButton track;
    public GUITexture label;
    public GUITexture levelPicture;
    /// Holds the badge during a drag.
    public GUITexture levelBubble;
    public Texture2D[] levelPictures;

    /// The last one that was on the track.
    int finger;
    /// Those that were already down as the control appeared, such as one that fires.
    readonly List<int> busyFingers = new List<int>();

    int Step => Mathf.Min((int)(TPGameState.volume * levelPictures.Length), LoudestStep);

    public void Show()
    {
        ShowStep(Step);
        busyFingers.Clear();
        foreach (Touch touch in Input.touches)
        {
            if (!touch.IsLifted())
                busyFingers.Add(touch.fingerId);
        }
    }

    public void Change(int steps) => SetVolume(Step + steps);

    /// Follows a finger on the track until it is lifted, wherever that is.
    public void Handle(Touch touch)
    {
        if (touch.phase == TouchPhase.Began)
            busyFingers.Remove(touch.fingerId);
        if (busyFingers.Contains(touch.fingerId))
            return;
        if (track.IsUnder(touch))
        {
            finger = touch.fingerId;
            Drag(touch.position.x);
        }
        if (touch.IsLifted() && touch.fingerId == finger)
            Reset();
    }

    public void Reset()
    {
        levelPicture.MoveTo(BadgeHome.x, BadgeHome.y);
        levelBubble.enabled = false;
        track.ShowPressed(false);
    }

    void Drag(float x)
    {
        SetVolume((int)((x - TrackStart) / StepWidth));
        track.ShowPressed(true);
        x = Mathf.Min(x, RightmostBadge);
        levelPicture.MoveTo(x + BadgeOverFinger.x, BadgeOverFinger.y);
        levelBubble.MoveTo(x + BubbleOverFinger.x, BubbleOverFinger.y);
        levelBubble.enabled = true;
    }

    void SetVolume(int step)
    {
        TPGameState.volume = (float)ShowStep(step) / LoudestStep;
        TPSoundBank.SetVolume(TPGameState.volume);
    }

    int ShowStep(int step)
    {
        step = Mathf.Max(0, Mathf.Min(step, LoudestStep));
        levelPicture.texture = levelPictures[step];
        return step;
    }
}

using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// The pause panel: the settings, a button to play on and one to save the game and leave. The HUD enables it; it
/// disables itself. It fades by the clock, because game time stands still.
public class TPOptionsMenu : MonoBehaviour
{
    const float FadeInTime = 0.83f;
    const float FadeOutTime = 0.43f;
    const int PressedFrames = 3;

    /// Holds the panel's pictures; it waits one screen height up.
    public Transform panelRoot;
    public TPSettingsControls settings;
    public TPButton resumeButton;
    /// The corner in which the pause button was, so that the key that pauses also plays on.
    public GUITexture resumeCorner;
    public TPButton saveQuitButton;
    /// What its key taps.
    public GUITexture saveQuitKey;
    /// Pictures that only fade with the panel.
    public GUITexture[] decorations;
    /// Pictures of the HUD that fade out as the panel fades in.
    public GUITexture[] hudElements;
    public TPGameState gameState;
    public AudioClip clickClip;

    readonly TPButtonSet buttons = new TPButtonSet();
    List<GUITexture> pictures;
    bool panelActive;

    void Awake()
    {
        pictures = settings.Pictures;
        pictures.AddRange(new[] { resumeButton.picture, saveQuitButton.picture });
        pictures.AddRange(decorations);

        buttons.Add(resumeButton, () => StartCoroutine(Resume()));
        buttons.Add(resumeCorner, () => StartCoroutine(Resume()));
        buttons.Add(saveQuitButton, () => StartCoroutine(SaveAndQuit()));
        buttons.Add(saveQuitKey, () => StartCoroutine(SaveAndQuit()));
        settings.AddTo(buttons, null, ApplySettings);
    }

    void OnEnable()
    {
        settings.Show();
        buttons.Light(resumeButton);
        panelRoot.position = Vector3.zero;
        StartCoroutine(FadeIn());
        // Nobody notices a collection now.
        System.GC.Collect();
    }

    void Update()
    {
        if (!panelActive)
            return;
        settings.DragSlider(buttons);
        TPMusicPlayer.SetVolume(TPGameState.volume);
        buttons.HandleTouches();
    }

    void ApplySettings()
    {
        TPSoundBank.Play(clickClip);
        gameState.ApplyLayoutElements();
        gameState.ApplyButtonLayout();
    }

    IEnumerator FadeIn()
    {
        yield return StartCoroutine(Fade(FadeInTime, 0, 1));
        panelActive = true;
    }

    /// From one share of the panel to another; the HUD has the rest.
    IEnumerator Fade(float seconds, float from, float to)
    {
        float start = Time.realtimeSinceStartup;
        for (float share = 0; share < 1;)
        {
            share = (Time.realtimeSinceStartup - start) / seconds;
            float alpha = TPPictures.Plain.a * Mathf.Lerp(from, to, share);
            foreach (GUITexture picture in pictures)
                picture.color = TPPictures.Opacity(alpha);
            foreach (GUITexture picture in hudElements)
                picture.color = TPPictures.Opacity(TPPictures.Plain.a - alpha);
            yield return TPWait.EndOfFrame;
        }
    }

    IEnumerator Press(TPButton button)
    {
        panelActive = false;
        TPSoundBank.Play(clickClip);
        yield return this.Frames(PressedFrames, () => button.ShowPressed(true));
        button.ShowPressed(false);
    }

    IEnumerator Resume()
    {
        yield return StartCoroutine(Press(resumeButton));
        settings.slider.Reset();
        yield return StartCoroutine(Fade(FadeOutTime, 1, 0));
        TPGameState.SaveSettings();
        panelRoot.position = Vector3.up;
        enabled = false;
        TPHud.ResumeCountdown();
    }

    IEnumerator SaveAndQuit()
    {
        yield return StartCoroutine(Press(saveQuitButton));
        TPGameState.SaveSuspendedGame();
        TPFrontEndMenu.Open();
    }
}

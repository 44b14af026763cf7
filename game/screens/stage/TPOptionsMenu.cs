using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// The pause panel: the settings, a button to play on and one to save the game and leave. The HUD enables it; it
/// disables itself. It moves by frames, because game time stands still.
public class TPOptionsMenu : MonoBehaviour
{
    const int FadeInFrames = 25;
    const int FadeOutFrames = 13;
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
        yield return StartCoroutine(Fade(FadeInFrames, 0, 1));
        panelActive = true;
    }

    /// From one share of the panel to another; the HUD has the rest.
    IEnumerator Fade(int frames, float from, float to)
    {
        for (int frame = 1; frame <= frames; frame++)
        {
            float alpha = TPPictures.Plain.a * Mathf.Lerp(from, to, (float)frame / frames);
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
        yield return StartCoroutine(Fade(FadeOutFrames, 1, 0));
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

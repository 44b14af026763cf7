using System.Collections;
using VexilEngine;

/// The head-up display of a playable level. Game objects reach its displays through static operations. This file holds
/// its life cycle; the touches, displays, notices, items and boost have a file each.
public partial class TPHud : MonoBehaviour
{
    /// The touch that started the level must not reach the buttons.
    const int DeafFrames = 3;
    /// Seconds of play for which a resumed hero cannot be hurt.
    const float ResumeGrace = 2;

    static TPHud instance;

    public static bool inputEnabled;

    /// The player has turned away since the last countdown began.
    bool unattended;

    /// Enabled to pause the game.
    public Behaviour pauseMenu;
    /// Shown during the first and the second second before play goes on.
    public Behaviour countdownFirst;
    public Behaviour countdownSecond;
    /// What is on the screen whatever the player steers: the beacon's gauge, the score, the pads.
    public Transform[] standingGroups;

    /// Brings the display in when play begins.
    public static void Appear()
    {
        foreach (Transform group in instance.standingGroups)
            group.SlideTo(InPlace);
        ShowScore();
        ShowItemA();
        ShowItemB();
        SlidePanels(TPHudLayout.OnFoot);
    }

    /// Counts down two seconds on the clock while the game stands still, then lets it run.
    public static Coroutine ResumeCountdown() => instance.StartCoroutine(instance.Countdown());

    /// Ends the game: grants and stores what it earned, drops the suspended game and clears the screen.
    public static void FinishGame()
    {
        TPGameState.turrets.DisableAll();
        inputEnabled = false;
        TPGameState.stunned = true;

        TPScoreReporter.ReportResult();
        TPDefeatRecords.SaveRecords();
        TPScoreReporter.SaveState();
        if (!TPInGameMenu.tutorialMode)
            TPGameState.ClearSavedGame();

        TPPlayer.SetOnFoot(false);
        TPPlayer.instance.heroAnimation.PlayOnce(TPClips.End);
        instance.Disappear();
    }

    void Awake()
    {
        instance = this;
        useGUILayout = false;
        inputEnabled = false;
        TPDeviceSettings.suspendEvent1 += PauseUnattended;
    }

    void OnDisable() => TPDeviceSettings.suspendEvent1 -= PauseUnattended;

    /// The player has turned to another window. A countdown still ends, since others wait for it.
    void PauseUnattended()
    {
        unattended = true;
        if (IsInPlay)
            SetPaused();
    }

    IEnumerator Start()
    {
        SetUpControls();
        itemButtonA.enabled = TPInGameMenu.tutorialMode || TPFrontEndMenu.gameMode != TPGameMode.Easy;
        if (TPGameState.resuming)
            StartCoroutine(Resume());

        for (int i = 0; i < DeafFrames; i++)
            yield return TPWait.EndOfFrame;
        inputEnabled = true;
    }

    void Disappear()
    {
        StopCoroutine(nameof(Slide));
        ReleasePads();
        pauseButton.enabled = markerButton.picture.enabled = false;
        foreach (Transform group in standingGroups)
            group.SlideTo(OffLeft);
        foreach (Transform group in new[] { panelMain, walkerPanel, skimmerPanel, firePadGroup })
            group.SlideTo(OffLeft);
    }

    IEnumerator Resume()
    {
        Appear();
        if (TPGameState.counterMode == TPCounterMode.Walker)
            SlidePanels(TPHudLayout.Walker);
        if (TPGameState.counterMode == TPCounterMode.Skimmer)
        {
            SlidePanels(TPHudLayout.Skimmer);
            StartCoroutine(nameof(BoostRefill));
        }
        if (TPGameState.dropCount > 0)
            PlaceShopButton();

        TPPlayer.BeginProtection(TPProtection.Suspension);
        yield return ResumeCountdown();
        yield return new WaitForSeconds(ResumeGrace);
        ShowMarker();
        TPGameState.resuming = false;
        TPPlayer.EndProtection(TPProtection.Suspension);
    }

    IEnumerator Countdown()
    {
        unattended = pauseButton.enabled = false;
        Time.timeScale = 0;
        TPGameState.paused = true;
        foreach (Behaviour picture in new[] { countdownFirst, countdownSecond })
        {
            picture.enabled = true;
            yield return StartCoroutine(TPScreenMotion.RealSeconds(1));
            picture.enabled = false;
        }
        Time.timeScale = 1;
        TPGameState.paused = false;
        pauseButton.enabled = !TPInGameMenu.tutorialMode;
        if (unattended)
            PauseUnattended();
    }
}

using System;
using System.Collections;
using VexilEngine;

/// What the front end's camera does when its actor is next enabled.
public enum TPCameraTurn
{
    ToOptions = 0,
    FromOptions = 1,
    FromRecords = 2,
    ToRecords = 3,
    Opening = 4,
}

/// Where the lamplighter of the front end walks when its actor is next enabled.
public enum TPActorWalk
{
    None = 0,
    ToOptions = 1,
    FromOptions = 2,
    ToRecords = 3,
    FromRecords = 4,
}

/// The hub of the game: a menu of several pages over a view of the beacon. This file holds what the pages share;
/// each page has a file of its own.
public partial class TPFrontEndMenu : MonoBehaviour
{
    enum Page
    {
        /// Between pages, when nothing reacts.
        None,
        Main,
        Play,
        Mode,
        Options,
        Records,
        Info,
        LinkPopup,
    }

    // In seconds: from a tap to its effect, and from there to the first movement.
    const float ClickPause = 0.2f;
    const float PagePause = 0.03f;
    const float FirstVolume = 0.5f;

    public static TPGameMode gameMode;
    public static TPCameraTurn cameraTurn = TPCameraTurn.Opening;
    public static TPActorWalk actorAnimation;

    public Behaviour animatedActor;
    public Behaviour cameraActor;
    public AudioClip clickSound;

    readonly TPButtonSet buttons = new TPButtonSet();
    /// The page whose buttons react.
    Page livePage;

    /// Leaves the present level for the menu. The camera's actor wakes before the menu does, and must find the opening.
    public static void Open()
    {
        cameraTurn = TPCameraTurn.Opening;
        Application.LoadLevel(TPLevels.FrontEnd);
    }

    /// Plays a clip to its end, and then starts the menu's coroutine of that name.
    public IEnumerator Jingle(AudioClip clip, string next)
    {
        TPSoundBank.Play(clip);
        yield return new WaitForSeconds(clip.length);
        StartCoroutine(next);
    }

    void Awake()
    {
        // The level before may have been left while it was paused.
        Time.timeScale = 1;
        useGUILayout = false;
        TPInGameMenu.ClearTutorialMode();

        iPhoneKeyboard.autorotateToLandscapeLeft = true;
        iPhoneKeyboard.autorotateToLandscapeRight = false;
        iPhoneKeyboard.autorotateToPortrait = iPhoneKeyboard.autorotateToPortraitUpsideDown = false;
        LoadSettings();
    }

    IEnumerator Start()
    {
        Debug.Log("Games started: " + PlayerPrefs.GetInt(TPSaveKeys.GamesStarted));
        SetUpMainPage();
        SetUpPlayPages();
        SetUpOptionsPage();
        SetUpRecordsPage();
        SetUpInfoPage();

        StartCoroutine(ShowMainPage());
        yield return new WaitForSeconds(1);
        livePage = Page.Main;
        TPSoundBank.SetVolume(TPGameState.volume);
    }

    void Update()
    {
        if (livePage == Page.Options)
            settings.DragSlider(buttons);
        else if (livePage == Page.Records)
            HandleSwipes();
        buttons.HandleTouches();
    }

    void OnApplicationQuit() => TPGameState.SaveSettings();

    static void LoadSettings()
    {
        TPSettingsControls.LoadSwitches();
        // The volume can also have been chosen in a pause, before the options page was ever confirmed.
        if (PlayerPrefs.GetInt(TPSaveKeys.FrontEndFlag) == 0 && !PlayerPrefs.HasKey(TPSaveKeys.Volume))
            PlayerPrefs.SetFloat(TPSaveKeys.Volume, FirstVolume);
        TPGameState.volume = TPSaveKeys.ReadFloat(TPSaveKeys.Volume, 0, 1);
        TPGameState.resuming &= TPGameState.HasSuspendedGame;
    }

    /// A tap clicks, locks the menu and, after `pause` seconds, runs `program`, which makes some page live again.
    void AddButton(Page page, TPButton button, float pause, Func<IEnumerator> program)
    {
        buttons.Add(button, () => StartCoroutine(ButtonReleased(pause, program)), () => livePage == page);
    }

    IEnumerator ButtonReleased(float pause, Func<IEnumerator> program)
    {
        livePage = Page.None;
        TPSoundBank.Play(clickSound);
        if (pause > 0)
            yield return new WaitForSeconds(pause);
        StartCoroutine(program());
    }

    void Walk(TPActorWalk walk)
    {
        actorAnimation = walk;
        animatedActor.Restart();
    }

    /// The camera turns from one view to another in two such halves.
    WaitForSeconds TurnCamera(TPCameraTurn turn, float seconds)
    {
        cameraTurn = turn;
        cameraActor.enabled = true;
        return new WaitForSeconds(seconds);
    }
}

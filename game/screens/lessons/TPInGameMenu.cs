using System.Collections;
using VexilEngine;

/// The instructions of the tutorial.
public enum TPLessonMessage
{
    Move,
    Twin,
    Spread,
    Lob,
    Flare,
    Dome,
    Spire,
    Cogs,
    Recharge,
}

/// The menu of the tutorial, from which the four lessons are started, and the panel on which they give instructions.
/// It moves by frames and by the clock, because a finished lesson may have stopped game time.
public class TPInGameMenu : MonoBehaviour
{
    /// In seconds.
    public const float PressedTime = 0.06f;
    const int FadeFrames = 5;
    const int SlideFrames = 17;
    /// In pixels.
    const float SlideStep = 10;
    const int MessageSteps = 6;
    const float MessageInterval = 0.05f;

    static TPInGameMenu instance;

    /// Drones that appear move, and at `enemySpeed` if it overrides their own.
    public static bool enemiesActive = true;
    public static bool enemySpeedOverride;
    public static int enemySpeed;

    /// Opens the menu, and closes it again.
    public TPButton menuButton;
    public TPButton[] lessonItems;
    public TPButton goButton;
    public TPButton exitButton;
    /// What the keys for the lessons and for the way out tap.
    public GUITexture[] lessonKeys;
    public GUITexture exitKey;
    /// Each page shows its title here, and these two when it has been done.
    public GUITexture lessonIndicator;
    public TPButton nextButton;
    public GUITexture donePicture;
    public TPInGamePage[] lessonPages;

    public GUITexture messagePanel;
    /// In the order of `TPLessonMessage`.
    public Texture2D[] messagePictures;
    /// The groups of the HUD, which are hidden unless a lesson needs them.
    public Transform[] layoutElements;

    readonly TPButtonSet buttons = new TPButtonSet();
    int selectedLesson;
    bool inputEnabled;
    bool isOpen;

    /// The tutorial is running. Nothing is saved, and there is no pause button.
    public static bool tutorialMode { get; private set; }

    /// An instruction or the praise at a lesson's end is on the screen. The notices wait until it has gone.
    public static bool CardShows => tutorialMode && (instance.messagePanel.enabled || instance.donePicture.enabled);

    /// Before the level is loaded, since its scripts ask as they wake.
    public static void SetTutorialMode() => tutorialMode = true;

    public static void ClearTutorialMode() => tutorialMode = false;

    public static IEnumerator FadeInElement(GUITexture picture)
    {
        picture.color = TPPictures.Opacity(0);
        picture.enabled = true;
        return TPScreenMotion.Repeat(FadeFrames, 0, () => picture.AddAlpha(0.1f));
    }

    public static IEnumerator FadeOutElement(GUITexture picture)
    {
        for (int i = 0; i < FadeFrames; i++)
        {
            picture.AddAlpha(-0.1f);
            yield return TPWait.EndOfFrame;
        }
        picture.enabled = false;
    }

    /// Shows an instruction for `hold` seconds of play, in place of any other.
    public static void ShowMessage(TPLessonMessage kind, float hold)
    {
        TPHud.ClearNotice();
        instance.messagePanel.texture = instance.messagePictures[(int)kind];
        instance.messagePanel.pixelInset = MessagePlace(kind);
        instance.RestartMessage(nameof(HoldMessage), hold);
    }

    /// Whether the tutorial has a button at a point of the screen.
    public static bool HasButtonAt(Vector2 point)
    {
        return tutorialMode && (instance.buttons.IsOver(point) || instance.nextButton.picture.IsSeenAt(point));
    }

    /// Shows or hides a group of the HUD.
    public static void PlaceElement(Transform group, bool shown) => TPHud.ShowGroup(group, shown);

    public void LayoutPage()
    {
        foreach (Transform group in layoutElements)
            PlaceElement(group, false);
    }

    public IEnumerator OpenMenu()
    {
        inputEnabled = false;
        isOpen = true;
        StopLessons();
        StartCoroutine(FadeInElement(exitButton.picture));
        ShowItems(true);
        yield return SlideItems(SlideStep);
        inputEnabled = true;
    }

    static Rect MessagePlace(TPLessonMessage kind)
    {
        switch (kind)
        {
            case TPLessonMessage.Move:
                return new Rect(325, 142, 159, 179);
            case TPLessonMessage.Spire:
                return new Rect(270, 97, 212, 229);
            case TPLessonMessage.Cogs:
            case TPLessonMessage.Recharge:
                return new Rect(285, 175, 198, 150);
            default:
                return new Rect(290, 142, 193, 180);
        }
    }

    void Awake()
    {
        instance = this;
        buttons.Add(goButton, () => StartCoroutine(StartLesson()), () => goButton.picture.enabled);
        for (int i = 0; i < lessonItems.Length; i++)
        {
            int lesson = i;
            buttons.Add(lessonItems[i], () => SelectLesson(lesson), () => isOpen);
            buttons.Add(lessonKeys[i], () => SelectLesson(lesson), () => isOpen);
        }
        buttons.Add(exitButton, Exit, () => exitButton.picture.enabled);
        buttons.Add(exitKey, Exit, () => exitButton.picture.enabled);
        buttons.Add(menuButton, () => StartCoroutine(isOpen ? Resume() : OpenMenu()));
        buttons.Add(messagePanel, () => RestartMessage(nameof(DismissMessage), null), () => messagePanel.enabled);
    }

    IEnumerator Start()
    {
        PlayerPrefs.SetInt(TPSaveKeys.MenuHintDone, 1);
        LayoutPage();
        yield return TPWait.EndOfFrame;

        TPGameState.playerFollower.enabled = false;
        TPHud.Appear();
        TPMusicPlayer.Play(TPMusicTrack.Tutorial);
        SelectLesson(0);
        Debug.Log("The tutorial is ready");
        inputEnabled = true;
    }

    void Update()
    {
        // They share the top of the screen.
        lessonIndicator.enabled = !TPHud.NoticeShowing;
        if (inputEnabled && !TPGameState.paused)
            buttons.HandleTouches(isMenu: isOpen || goButton.picture.enabled);
    }

    void SelectLesson(int lesson)
    {
        selectedLesson = lesson;
        lessonIndicator.texture = lessonPages[lesson].titleTexture;
        StartCoroutine(lessonItems[lesson].Flash(PressedTime));
        StartCoroutine(FadeInElement(goButton.picture));
        buttons.Light(goButton);
    }

    IEnumerator StartLesson()
    {
        inputEnabled = false;
        yield return StartCoroutine(goButton.Flash(PressedTime));
        yield return StartCoroutine(FadeOutElement(goButton.picture));
        yield return StartCoroutine(CloseMenu());
        lessonPages[selectedLesson].enabled = true;
    }

    /// Opening the menu has ended the lesson, so it is offered afresh.
    IEnumerator Resume()
    {
        yield return StartCoroutine(CloseMenu());
        yield return TPHud.ResumeCountdown();
        if (!goButton.picture.enabled)
            SelectLesson(selectedLesson);
    }

    IEnumerator CloseMenu()
    {
        inputEnabled = false;
        yield return StartCoroutine(FadeOutElement(exitButton.picture));
        if (isOpen)
            yield return SlideItems(-SlideStep);
        ShowItems(false);
        isOpen = false;
        inputEnabled = true;
    }

    void Exit()
    {
        inputEnabled = false;
        StopLessons();
        TPFrontEndMenu.Open();
    }

    void StopLessons()
    {
        messagePanel.enabled = false;
        TPHud.ClearNotice();
        foreach (TPInGamePage page in lessonPages)
            page.Stop();
    }

    void ShowItems(bool shown)
    {
        foreach (TPButton item in lessonItems)
            item.picture.enabled = shown;
    }

    Coroutine SlideItems(float step) => this.Frames(SlideFrames, () =>
    {
        foreach (TPButton item in lessonItems)
            item.picture.MoveBy(step, 0);
    });

    void RestartMessage(string program, object argument)
    {
        StopCoroutine(nameof(HoldMessage));
        StopCoroutine(nameof(DismissMessage));
        StartCoroutine(program, argument);
    }

    IEnumerator HoldMessage(float hold)
    {
        messagePanel.enabled = true;
        for (int step = 1; step <= MessageSteps; step++)
        {
            messagePanel.color = TPPictures.Opacity(0.1f * step);
            yield return new WaitForSeconds(MessageInterval);
        }
        yield return new WaitForSeconds(hold);
        StartCoroutine(nameof(DismissMessage));
    }

    IEnumerator DismissMessage()
    {
        for (int step = 0; step < MessageSteps; step++)
        {
            messagePanel.AddAlpha(-0.1f);
            yield return new WaitForSeconds(MessageInterval);
        }
        messagePanel.enabled = false;
    }
}

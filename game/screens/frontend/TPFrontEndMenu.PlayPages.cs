using System.Collections;
using VexilEngine;

/// The way into a game: the play page, and the page on which a new game's difficulty is chosen.
public partial class TPFrontEndMenu
{
    /// The hint points to the tutorial only during a player's first games.
    const int MostGamesWithHint = 5;
    const float DimmedAlpha = 0.25f;
    const float ModeStep = 60;
    static readonly float[] PlayPlaces = { 204, 235, 300, 223 };

    public TPButton newGameButton;
    public TPButton continueButton;
    /// The two above while a game is suspended: whoever hurries through the menu with Enter goes on with it.
    public TPButton continueFirstButton;
    public TPButton newGameSecondButton;
    public TPButton playBackButton;
    public TPButton tutorialButton;
    public GUITexture hint;

    /// Easy, normal and hard.
    public TPButton[] modeButtons;
    public TPButton modeBackButton;
    public Behaviour modeCaption;
    /// Switched off when a game starts.
    public Renderer menuRenderer;

    /// In the order in which they slide to `PlayPlaces`.
    TPButton[] playButtons;

    void SetUpPlayPages()
    {
        playButtons = new[] { newGameButton, continueButton, playBackButton, tutorialButton };
        if (TPGameState.HasSuspendedGame)
        {
            playButtons[0] = continueButton = continueFirstButton;
            playButtons[1] = newGameButton = newGameSecondButton;
            continueButton.ShowPressed(false);
            newGameButton.ShowPressed(false);
            AddButton(Page.Play, continueButton, ClickPause + PagePause, () => StartGame(true));
        }
        else
        {
            continueButton.picture.color = TPPictures.Opacity(DimmedAlpha);
        }

        AddButton(Page.Play, newGameButton, ClickPause + PagePause, ShowModePage);
        AddButton(Page.Play, playBackButton, ClickPause + PagePause, BackFromPlayPage);
        AddButton(Page.Play, tutorialButton, ClickPause + PagePause, StartTutorial);

        for (int i = 0; i < modeButtons.Length; i++)
        {
            TPGameMode mode = TPGameMode.Easy + i;
            AddButton(Page.Mode, modeButtons[i], 0, () => StartNewGame(mode));
        }
        AddButton(Page.Mode, modeBackButton, 0, BackFromModePage);
    }

    IEnumerator ShowPlayPage()
    {
        LeaveMainPage();
        yield return StartCoroutine(SlideButtons(playButtons, PlayPlaces, ButtonStep));
        livePage = Page.Play;

        bool isNewcomer = PlayerPrefs.GetInt(TPSaveKeys.GamesStarted) <= MostGamesWithHint;
        if (isNewcomer && PlayerPrefs.GetInt(TPSaveKeys.MenuHintDone) == 0)
        {
            hint.color = TPPictures.Opacity(0);
            hint.enabled = true;
            this.Frames(10, () => hint.AddAlpha(0.045f));
        }
    }

    Coroutine HidePlayPage()
    {
        StartCoroutine(HideHint());
        return StartCoroutine(SlideButtons(playButtons, null, ButtonStep));
    }

    IEnumerator HideHint()
    {
        yield return this.Frames(30, () => hint.AddAlpha(-0.015f));
        hint.enabled = false;
    }

    IEnumerator BackFromPlayPage()
    {
        HidePlayPage();
        return ReturnToMainPage();
    }

    IEnumerator ShowModePage()
    {
        yield return HidePlayPage();
        yield return SlideModeButtons(ModeStep);
        modeCaption.enabled = modeBackButton.picture.enabled = true;
        livePage = Page.Mode;
    }

    Coroutine HideModePage()
    {
        modeCaption.enabled = modeBackButton.picture.enabled = false;
        return SlideModeButtons(-ModeStep);
    }

    /// The middle button comes from the other side.
    Coroutine SlideModeButtons(float step) => this.Steps(8, 0.02f, () =>
    {
        for (int i = 0; i < modeButtons.Length; i++)
            modeButtons[i].picture.MoveBy(i % 2 == 0 ? step : -step, 0);
    });

    IEnumerator BackFromModePage()
    {
        HideModePage();
        yield return new WaitForSeconds(ButtonDelay);
        StartCoroutine(ReturnToMainPage());
    }

    IEnumerator StartNewGame(TPGameMode mode)
    {
        gameMode = mode;
        TPGameState.ClearSavedGame();
        yield return TPWait.EndOfFrame;
        StartCoroutine(StartGame(false));
    }

    IEnumerator StartGame(bool resume)
    {
        TPGameState.resuming = resume;
        logo.enabled = false;
        menuRenderer.SetShown(false);
        yield return HideModePage();
        Application.LoadLevel(TPLevels.Waiting);
    }

    IEnumerator StartTutorial()
    {
        yield return HidePlayPage();
        TPGameState.resuming = false;
        TPInGameMenu.SetTutorialMode();
        Application.LoadLevel(TPLevels.Tutorial);
    }
}

using System.Collections;
using VexilEngine;

/// The main page: the logo, and five buttons that sweep in from the left.
public partial class TPFrontEndMenu
{
    // In pixels.
    const float OffScreenX = -280;
    const float ButtonStep = 90;
    const float MainSnap = 120;
    static readonly float[] MainPlaces = { 316, 309, 293, 269, 205 };

    // In seconds: between the steps of a button, and between two buttons.
    const float ButtonInterval = 0.05f;
    const float ButtonDelay = 0.1f;

    public GUITexture logo;
    public TPButton playButton;
    public TPButton recordsButton;
    public TPButton optionsButton;
    public TPButton infoButton;
    public TPButton dashboardButton;

    TPButton[] MainButtons => new[] { playButton, recordsButton, optionsButton, infoButton, dashboardButton };

    void SetUpMainPage()
    {
        AddButton(Page.Main, playButton, ClickPause + PagePause, ShowPlayPage);
        AddButton(Page.Main, optionsButton, ClickPause + PagePause, TurnToOptions);
        AddButton(Page.Main, recordsButton, ClickPause + PagePause, TurnToRecords);
        AddButton(Page.Main, infoButton, PagePause, ShowInfoPage);
        AddButton(Page.Main, dashboardButton, ClickPause, ShowDashboard);
    }

    IEnumerator ShowDashboard()
    {
        Parlane.LaunchDashboard();
        livePage = Page.Main;
        yield break;
    }

    IEnumerator ShowMainPage()
    {
        StartCoroutine(DropLogo());
        yield return new WaitForSeconds(ButtonDelay);
        StartCoroutine(SlideButtons(MainButtons, MainPlaces, MainSnap));
    }

    /// Clears the screen for a turn of the camera.
    IEnumerator HideMainPage()
    {
        this.Steps(10, 0.04f, () => logo.MoveBy(0, 10));
        yield return new WaitForSeconds(ButtonDelay);
        LeaveMainPage();
    }

    /// These two leave the logo where it is.
    void LeaveMainPage() => StartCoroutine(SlideButtons(MainButtons, null, MainSnap));

    IEnumerator ReturnToMainPage()
    {
        yield return StartCoroutine(SlideButtons(MainButtons, MainPlaces, MainSnap));
        livePage = Page.Main;
    }

    IEnumerator DropLogo()
    {
        yield return this.Steps(20, 0.04f, () => logo.MoveBy(0, -5));
        logo.MoveBy(0, 3);
        yield return new WaitForSeconds(0.06f);
        logo.MoveBy(0, -3);
    }

    /// Sends the buttons, one after the other, to their places or, without those, off the screen.
    IEnumerator SlideButtons(TPButton[] column, float[] places, float snap)
    {
        for (int i = 0; i < column.Length; i++)
        {
            Coroutine slide = StartCoroutine(TPScreenMotion.Slide(new[] { column[i].picture },
                places != null ? places[i] : OffScreenX, ButtonStep, snap, ButtonInterval));
            yield return i == column.Length - 1 ? slide : (object)new WaitForSeconds(ButtonDelay);
        }
    }
}

using System.Collections;
using VexilEngine;

/// The info page, with the rules and the controls, and a link that asks before it opens the manual.
public partial class TPFrontEndMenu
{
    const int InfoFadeSteps = 50;
    const int PopupFadeFrames = 20;

    public GUITexture infoPanel;
    /// The keys for the weapons among the controls on it, and their two pictures.
    public GUITexture infoKeys;
    public Texture2D cycleKeyPicture;
    public Texture2D choiceKeysPicture;
    public GUITexture linkButton;
    public GUITexture popupPanel;
    public TPButton popupOpenButton;
    public TPButton popupCancelButton;

    /// The manual lies among the game's data.
    static string WebAddress =>
        "file://" + Application.dataPath.Replace("%", "%25").Replace(" ", "%20").Replace("#", "%23") + "/manual.html";

    GUITexture[] InfoPictures => new[] { infoPanel, infoKeys, linkButton };

    GUITexture[] PopupPictures => new[] { popupPanel, popupOpenButton.picture, popupCancelButton.picture };

    void SetUpInfoPage()
    {
        AddButton(Page.Info, infoPanel, 0, HideInfoPage);
        AddButton(Page.Info, linkButton, ClickPause, OpenLinkPopup);
        AddButton(Page.LinkPopup, popupOpenButton, 0, () => CloseLinkPopup(popupOpenButton));
        AddButton(Page.LinkPopup, popupCancelButton, 0, () => CloseLinkPopup(popupCancelButton));
    }

    IEnumerator ShowInfoPage()
    {
        LeaveMainPage();
        yield return new WaitForSeconds(0.5f);
        bool isCycle = TPGameState.modeSelectStyle == TPControlLayout.CycleButton;
        infoKeys.texture = isCycle ? cycleKeyPicture : choiceKeysPicture;
        foreach (GUITexture picture in InfoPictures)
            picture.color = TPPictures.Opacity(0);
        InfoPictures.SetEnabled(true);
        yield return FadeInfoPage(1);
        livePage = Page.Info;
    }

    IEnumerator HideInfoPage()
    {
        FadeInfoPage(-1);
        yield return new WaitForSeconds(1);
        yield return StartCoroutine(ReturnToMainPage());
        InfoPictures.SetEnabled(false);
    }

    Coroutine FadeInfoPage(int direction) => this.Steps(InfoFadeSteps, 0.03f, () =>
    {
        foreach (GUITexture picture in InfoPictures)
            picture.AddAlpha(direction * 0.01f);
    });

    IEnumerator OpenLinkPopup()
    {
        foreach (GUITexture picture in PopupPictures)
        {
            picture.color = TPPictures.Opacity(0);
            picture.enabled = true;
        }
        yield return FadePopup(1);
        livePage = Page.LinkPopup;
    }

    IEnumerator CloseLinkPopup(TPButton answer)
    {
        yield return StartCoroutine(answer.Flash(ClickPause));
        yield return FadePopup(-1);
        PopupPictures.SetEnabled(false);
        if (answer == popupOpenButton)
            Application.OpenURL(WebAddress);
        livePage = Page.Info;
    }

    /// As the pop-up comes, the link goes and the page behind it pales.
    Coroutine FadePopup(int direction) => this.Frames(PopupFadeFrames, () =>
    {
        foreach (GUITexture picture in PopupPictures)
            picture.AddAlpha(direction * 0.025f);
        linkButton.AddAlpha(-direction * 0.025f);
        infoPanel.AddAlpha(-direction * 0.01f);
        infoKeys.AddAlpha(-direction * 0.01f);
    });
}

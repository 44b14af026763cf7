using System.Collections;
using VexilEngine;

/// The options page. It shows at once what the switches do: the pads' outlines, and an edge marker of each kind.
public partial class TPFrontEndMenu
{
    const int OptionsConfirmed = 2;
    /// Seconds for each half of the camera's turn.
    const float OptionsTurnTime = 0.6f;

    // In pixels. The last group is the OK button, which waits just outside the screen, not a whole screen away.
    static readonly float[] OptionPlaces = { 1000, 354, 250, 146, 42, 201, 201, 370, 40, 190 };
    static readonly float[] OptionHidingPlaces = { 520, -126, -230, -334, -438, -279, -279, -110, -440, -110 };
    static readonly Vector2 MitePreviewHome = new Vector2(456, 140);
    static readonly Vector2 CogPreviewHome = new Vector2(0, 140);

    public TPSettingsControls settings;
    public TPButton optionsOkButton;
    /// The pads' outlines, which the guide switch hides, and the labels under them.
    public GUITexture guideExtraA;
    public GUITexture guideExtraB;
    public GUITexture guideLabelA;
    public GUITexture guideLabelB;
    /// A mite's edge marker, and a cog's.
    public GUITexture optionAPreview;
    public GUITexture optionBPreview;
    /// Seconds between the steps of a sliding row, and pixels for each.
    public float optionRowInterval;
    public int optionRowStep;

    float previewStep = 3;

    /// What slides together, in the order of the places above.
    GUITexture[][] OptionGroups => new[]
    {
        settings.orientation.Pictures,
        settings.guides.Pictures,
        settings.optionA.Pictures,
        settings.optionB.Pictures,
        settings.layout.Pictures,
        new[] { settings.slider.label },
        new[] { settings.slider.track.picture, settings.slider.levelPicture },
        new[] { guideExtraB, guideLabelB },
        new[] { guideExtraA, guideLabelA },
        new[] { optionsOkButton.picture },
    };

    void SetUpOptionsPage()
    {
        settings.Show();
        ShowPreviews();
        AddButton(Page.Options, optionsOkButton, 0, TurnBackFromOptions);
        settings.AddTo(buttons, () => livePage == Page.Options, () =>
        {
            TPSoundBank.Play(clickSound);
            ShowPreviews();
        });
    }

    void ShowPreviews()
    {
        foreach (GUITexture guide in new[] { guideExtraA, guideExtraB, guideLabelA, guideLabelB })
            guide.enabled = TPGameState.showPadZones;
        optionAPreview.enabled = livePage == Page.Options && TPGameState.markerMode == TPOption.On;
        optionBPreview.enabled = livePage == Page.Options && TPGameState.showMarkers == TPOption.On;
    }

    IEnumerator TurnToOptions()
    {
        StartCoroutine(HideMainPage());
        Walk(TPActorWalk.ToOptions);
        yield return TurnCamera(TPCameraTurn.ToOptions, OptionsTurnTime);
        StartCoroutine(SlideOptionRows(OptionPlaces, 0.06f));
        yield return TurnCamera(TPCameraTurn.ToOptions, OptionsTurnTime);

        livePage = Page.Options;
        ShowPreviews();
        StartCoroutine(nameof(SlideOptionPreviews));
    }

    IEnumerator TurnBackFromOptions()
    {
        PlayerPrefs.SetInt(TPSaveKeys.FrontEndFlag, OptionsConfirmed);
        TPGameState.SaveSettings();
        StopCoroutine(nameof(SlideOptionPreviews));
        ShowPreviews();
        settings.slider.Reset();

        StartCoroutine(SlideOptionRows(OptionHidingPlaces, 0.08f));
        Walk(TPActorWalk.FromOptions);
        yield return StartCoroutine(TurnBack(TPCameraTurn.FromOptions, OptionsTurnTime));
    }

    IEnumerator TurnBack(TPCameraTurn turn, float halfTime)
    {
        yield return TurnCamera(turn, halfTime);
        StartCoroutine(ShowMainPage());
        yield return TurnCamera(turn, halfTime);
        yield return new WaitForSeconds(0.3f);
        livePage = Page.Main;
    }

    IEnumerator SlideOptionRows(float[] places, float delay)
    {
        GUITexture[][] groups = OptionGroups;
        for (int i = 0; i < groups.Length; i++)
        {
            StartCoroutine(TPScreenMotion.Slide(groups[i], places[i], optionRowStep, optionRowStep, optionRowInterval));
            yield return new WaitForSeconds(delay);
        }
    }

    IEnumerator SlideOptionPreviews()
    {
        optionAPreview.MoveTo(MitePreviewHome.x, MitePreviewHome.y);
        optionBPreview.MoveTo(CogPreviewHome.x, CogPreviewHome.y);
        for (;; previewStep = -previewStep)
        {
            for (int i = 0; i < 40; i++)
            {
                optionAPreview.MoveBy(0, previewStep);
                optionBPreview.MoveBy(0, -previewStep);
                yield return new WaitForSeconds(0.03f);
            }
        }
    }
}

using System.Collections;
using System.Globalization;
using VexilEngine;

/// Which of the display's three panels is on the screen.
public enum TPHudLayout
{
    OnFoot,
    Walker,
    Skimmer,
}

/// The numbers and gauges. Each shows the game state as it is at the moment of the call.
public partial class TPHud
{
    // Places of a group, in screen widths.
    const float InPlace = 0;
    const float OffLeft = -1;
    const int SlideFrames = 5;
    /// Where a hidden group waits, in screen heights. One would not do for the pads, which reach below the screen.
    const float OffTop = 2;

    /// Lives, weapons and items; it gives way to a vehicle's gauges.
    public Transform panelMain;
    public Transform walkerPanel;
    public Transform skimmerPanel;
    /// The skimmer has its boost button in this pad's place.
    public Transform firePadGroup;
    /// On the main panel.
    public Transform weaponGroup;

    public GUIText scoreText;
    public GUITexture[] lifeIcons;
    /// How many cogs are held.
    public GUITexture digitElement;
    public Texture2D[] cogPictures;

    // Bars that are one pixel wide for each point.
    public GUITexture beamGauge;
    public GUITexture boostGauge;
    public GUITexture skimmerHullGauge;
    public GUITexture walkerHullGauge;

    public static void ShowScore()
    {
        if (TPGameState.playing)
            instance.scoreText.text = TPGameState.score.ToString(CultureInfo.InvariantCulture);
    }

    /// A count that there are no pictures for changes nothing, here and in `SetDigit`.
    public static void ShowLives(int count)
    {
        GUITexture[] icons = instance.lifeIcons;
        if (count < 0 || count > icons.Length)
            return;
        for (int i = 0; i < icons.Length; i++)
            icons[i].enabled = i < count;
    }

    /// Shows how many cogs are held.
    public static void SetDigit(int digit) => ShowCount(instance.digitElement, instance.cogPictures, digit);

    public static void UpdateBeamGauge() => ShowGauge(instance.beamGauge, TPGameState.beamCharge);
    public static void UpdateBoostGauge() => ShowGauge(instance.boostGauge, TPGameState.boostCharge);
    /// The skimmer's hull, and the walker's.
    public static void UpdateCounterAGauge() => ShowGauge(instance.skimmerHullGauge, TPGameState.counterA);
    public static void UpdateCounterBGauge() => ShowGauge(instance.walkerHullGauge, TPGameState.counterB);

    public static void FlashBeamGauge(bool lit) => instance.beamGauge.color = lit ? RefillFlash : TPPictures.Plain;

    /// Hides a group of pictures and their buttons, or shows it again. Hiding moves a group up and the panels' own
    /// slides move them sideways, so neither undoes the other, however the groups are nested.
    public static void ShowGroup(Transform group, bool shown)
    {
        if (group != null)
            group.localPosition = new Vector3(group.localPosition.x, shown ? 0 : OffTop, group.localPosition.z);
    }

    public static void ShowWeaponButtons(bool shown) => ShowGroup(instance.weaponGroup, shown);

    public static void SlidePanels(TPHudLayout layout)
    {
        if (!TPGameState.playing)
            return;
        ShowLives(TPGameState.lives);
        SetDigit(TPGameState.dropCount);
        UpdateBeamGauge();
        UpdateBoostGauge();
        UpdateCounterAGauge();
        UpdateCounterBGauge();

        instance.firePadGroup.SlideTo(layout == TPHudLayout.Skimmer ? OffLeft : InPlace);
        instance.StopCoroutine(nameof(Slide));
        instance.StartCoroutine(nameof(Slide), layout);
    }

    static void ShowCount(GUITexture element, Texture2D[] pictures, int count)
    {
        if (count >= 0 && count < pictures.Length)
            element.texture = pictures[count];
    }

    static void ShowGauge(GUITexture bar, float points) => bar.SetWidth(Mathf.Max(points, 0));

    /// The main panel slides both ways. A vehicle's panel is there at once, and slides only when it leaves.
    IEnumerator Slide(TPHudLayout layout)
    {
        for (int frame = 0; frame < SlideFrames; frame++)
        {
            StepPanel(panelMain, layout == TPHudLayout.OnFoot ? 1 : -1);
            StepPanel(walkerPanel, layout == TPHudLayout.Walker ? SlideFrames : -1);
            StepPanel(skimmerPanel, layout == TPHudLayout.Skimmer ? SlideFrames : -1);
            yield return TPWait.EndOfFrame;
        }
    }

    static void StepPanel(Transform panel, float steps)
    {
        float step = Mathf.Round(panel.position.x * SlideFrames) + steps;
        panel.SlideTo(Mathf.Clamp(step / SlideFrames, OffLeft, InPlace));
    }
}

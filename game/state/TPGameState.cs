using System.Collections;
using VexilEngine;

/// The running game: score, lives, gauges, the pads and the objects that everything else needs to reach.
///
/// The values are static, so every script reads them directly. One component sits in each playable level; when it
/// wakes, before any script starts, it sets them up for a new game or for the suspended one.
public partial class TPGameState : MonoBehaviour
{
    public const int PhaseCount = 4;
    /// After the last phase the game goes back to this one.
    const int FirstRepeatedPhase = 2;
    const float GaugeTintInterval = 10;
    static readonly Rect CycleButtonPlace = new Rect(415, 135, 54, 54);
    static readonly Rect CycleButtonPlaceBesideThree = new Rect(145, 30, 54, 54);

    /// The level starts from the suspended game. Set by the front end; cleared by the HUD after the countdown.
    public static bool resuming;
    /// Cleared when the game ends.
    public static bool playing = true;
    public static bool paused;
    /// The game is being suspended, so objects that are switched off leave no trace.
    public static bool savingGame;
    /// The hero ignores the pads: after a hit, and once the game has ended.
    public static bool stunned;
    /// The game has ended because the gauge ran out.
    public static bool gaugeEmpty;
    /// The record rows have a fresh score to enter.
    public static bool newResult;

    public static int score;
    public static int lives = MostLives;
    /// The beacon's charge, drawn one pixel to the point. The game ends when a spire finds it empty.
    public static float gauge = GaugeMax;
    /// The low-gauge notices that may still be shown, mildest first. Each is shown once until the gauge recovers.
    public static readonly bool[] gaugeNotices = { true, true, true };
    /// Bonus items held, to be spent in the shop.
    public static int dropCount;
    /// Domes and bombs in stock.
    public static int itemACount;
    public static int itemBCount;
    public static TPWeapon weaponLevel = TPWeapon.Twin;
    public static int phase;
    /// The values of the current phase.
    public static TPPhase tuning = new TPPhase();

    public static TPCounterMode counterMode = TPCounterMode.OnFoot;
    /// A vehicle is in use, or its wreck is still burning.
    public static bool counterEngaged;
    /// What is left of the skimmer's and of the walker's hull.
    public static int counterA = VehicleGaugeMax;
    public static int counterB = VehicleGaugeMax;
    public static float boostCharge = VehicleGaugeMax;
    public static int beamCharge = VehicleGaugeMax;
    /// The skimmer or the walker is reeling from a hit and ignores the pads.
    public static bool counterAHitActive;
    public static bool counterBPushActive;

    /// Pad A moves and pad B aims. Their directions are unit vectors on the ground and outlast the touch.
    public static bool padAActive;
    public static bool padBActive;
    public static Vector3 padADirection;
    public static Vector3 padBDirection;

    // In units per second: the hero, the skimmer, the walker and the bolts.
    public static float forwardSpeed = HeroSpeed;
    public static int speed = SkimmerSpeed;
    public static int walkerSpeed = WalkerSpeed;
    public static float speedTarget = BoltSpeed;
    /// How far the skimmer throws what it rams.
    public static float blastKnockDistance = SkimmerSpeed / 3f;
    /// Nothing that the player steers goes farther from the centre than this, in x or z.
    public static float stageHalfSize = ArenaHalfSize;

    /// Where the dome stands and pulls things to.
    public static Vector3 shelterCentre;
    /// The direction in which the last wisp to burst throws the hero.
    public static Vector3 shockwaveDirection;

    public static Transform heroTransform;
    public static TPAnimatedFollower playerFollower;
    public static TPAnimatedProp playerProp;
    /// The skimmer and the walker.
    public static TPCounterItemA counterItemA;
    public static TPCounterItemB counterItemB;
    public static TPObjectRing<TPColliderActorB> turrets = new TPObjectRing<TPColliderActorB>();

    public TPPhase[] easyPhases;
    public TPPhase[] normalPhases;
    public TPPhase[] hardPhases;

    /// The button that cycles through the weapons, which moves with the control layout.
    public GUITexture modeButton;
    /// Shown only with three weapon buttons, and only with the cycle button.
    public Behaviour[] threeButtonElements;
    public Behaviour[] cycleButtonElements;
    /// The outlines of the pads, which the guide option hides.
    public Behaviour[] guideElements;
    /// These turn red as the gauge empties.
    public Material[] gaugeTintMaterials;

    public static int activeTurrets => turrets.ActiveCount;

    public static int itemBMax => TPFrontEndMenu.gameMode == TPGameMode.Easy ? MostItemsBWhenEasy : MostItems;

    /// Only a running game on the stage can be suspended.
    public static bool CanSuspend => playing && !TPInGameMenu.tutorialMode;

    /// Allows one notice again once the gauge has climbed well above the level at which it is shown.
    public static void CheckGaugeWarnings()
    {
        if (gauge >= 75)
            gaugeNotices[0] = true;
        else if (gauge >= 40)
            gaugeNotices[1] = true;
        else if (gauge >= 25)
            gaugeNotices[2] = true;
    }

    public static int PhaseAfter(int current) => current >= PhaseCount - 1 ? FirstRepeatedPhase : current + 1;

    public void ApplyButtonLayout()
    {
        bool cycle = modeSelectStyle == TPControlLayout.CycleButton;
        if (modeButton != null)
            modeButton.pixelInset = cycle ? CycleButtonPlace : CycleButtonPlaceBesideThree;
        threeButtonElements.SetEnabled(!cycle);
        cycleButtonElements.SetEnabled(cycle);
    }

    public void ApplyLayoutElements() => guideElements.SetEnabled(showPadZones);

    public void UpdateGaugeTint()
    {
        float tint = (GaugeMax - gauge) / GaugeMax / 2;
        foreach (Material material in gaugeTintMaterials)
            material.color = new Color(tint, 0, 0, 1);
    }

    void Awake()
    {
        FindSceneObjects();
        ResetLevelValues();
        ResetGameValues();
        if (resuming)
            RestoreGameValues();

        tuning = new TPPhase();
        if (!TPInGameMenu.tutorialMode && TPFrontEndMenu.gameMode != TPGameMode.None)
            StartCoroutine(PhaseProgram(TPFrontEndMenu.gameMode.Choose(easyPhases, normalPhases, hardPhases)));
    }

    void Start()
    {
        if (!TPInGameMenu.tutorialMode)
            PlayerPrefs.SetInt(TPSaveKeys.GamesStarted, PlayerPrefs.GetInt(TPSaveKeys.GamesStarted) + 1);
        if (resuming)
            RestoreTurrets();
        ApplyButtonLayout();
        ApplyLayoutElements();
        StartCoroutine(GaugeTintProgram());
    }

    void OnApplicationQuit() => SaveSuspendedGame();

    static void FindSceneObjects()
    {
        heroTransform = TPScene.Find<Transform>(TPTags.Player);
        playerFollower = heroTransform.GetComponent<TPAnimatedFollower>();
        playerProp = heroTransform.GetComponent<TPAnimatedProp>();
        counterItemA = TPScene.Find<TPCounterItemA>(TPTags.Skimmer);
        counterItemB = TPScene.Find<TPCounterItemB>(TPTags.Walker);
        turrets = new TPObjectRing<TPColliderActorB>(TPObjectNames.Turret, MostTurrets);
    }

    /// What no game keeps, not even a suspended one. The previous level may have ended in the middle of anything.
    static void ResetLevelValues()
    {
        playing = true;
        paused = savingGame = stunned = gaugeEmpty = false;
        counterAHitActive = counterBPushActive = false;
        padAActive = padBActive = false;
        padADirection = padBDirection = new Vector3(0.1f, 0, 0.1f);
        forwardSpeed = HeroSpeed;
        walkerSpeed = WalkerSpeed;
        TPCounterItemA.ResetBoost();
        stageHalfSize = ArenaHalfSize;
        weaponLevel = TPWeapon.Twin;
        for (int i = 0; i < gaugeNotices.Length; i++)
            gaugeNotices[i] = true;
        TPHud.itemABusy = TPHud.itemBBusy = TPHud.itemAnimating = false;
    }

    static void ResetGameValues()
    {
        score = dropCount = phase = 0;
        lives = MostLives;
        gauge = GaugeMax;
        itemACount = TPFrontEndMenu.gameMode == TPGameMode.Easy ? 0 : MostItems;
        itemBCount = itemBMax;
        counterMode = TPCounterMode.OnFoot;
        counterEngaged = false;
        boostCharge = counterA = counterB = beamCharge = VehicleGaugeMax;
    }

    IEnumerator PhaseProgram(TPPhase[] table)
    {
        for (;; phase = PhaseAfter(phase))
        {
            tuning = table[phase];
            yield return new WaitForSeconds(tuning.duration);
        }
    }

    IEnumerator GaugeTintProgram()
    {
        while (true)
        {
            UpdateGaugeTint();
            yield return new WaitForSeconds(GaugeTintInterval);
        }
    }
}

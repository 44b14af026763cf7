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
    static readonly Rect CycleButtonPlace = new Rect(209, 3, 30, 30);
    static readonly Rect CycleButtonPlaceBesideThree = new Rect(147, 3, 30, 30);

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
    /// Cogs held, to be spent in the shop.
    public static int dropCount;
    /// Domes in stock.
    public static int itemACount;
    /// Flares in stock.
    public static int itemBCount;
    /// The weapon in his hands.
    public static TPWeapon weaponLevel = TPWeapon.Twin;
    public static int phase;
    /// Seconds for which the current phase has been played.
    public static float phaseTime;
    /// The values of the current phase.
    public static TPPhase tuning = new TPPhase();

    /// What the player is steering.
    public static TPCounterMode counterMode = TPCounterMode.OnFoot;
    /// A vehicle is in use, or its wreck is still burning.
    public static bool counterEngaged;
    /// What is left of the skimmer's and of the walker's hull.
    public static int counterA = VehicleGaugeMax;
    public static int counterB = VehicleGaugeMax;
    public static float boostCharge = VehicleGaugeMax;
    public static int beamCharge = VehicleGaugeMax;

    /// A is the move pad and B the fire pad. Their directions are unit vectors on the ground and outlast the touch.
    public static bool padAActive;
    public static bool padBActive;
    public static Vector3 padADirection;
    public static Vector3 padBDirection;

    /// The hero's speed on foot. All speeds are in units per second.
    public static float forwardSpeed = HeroSpeed;
    /// The skimmer's speed.
    public static int speed = SkimmerSpeed;
    public static int walkerSpeed = WalkerSpeed;
    /// The speed of the bolts, which a boost raises so that the skimmer does not overtake them.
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
    /// The hero's legs.
    public static TPAnimatedFollower playerFollower;
    /// The hero's guns.
    public static TPAnimatedProp playerProp;
    /// The skimmer.
    public static TPCounterItemA counterItemA;
    /// The walker.
    public static TPCounterItemB counterItemB;
    public static TPObjectRing<TPColliderActorB> turrets = new TPObjectRing<TPColliderActorB>();

    public TPPhase[] easyPhases;
    public TPPhase[] normalPhases;
    public TPPhase[] hardPhases;

    /// The button that cycles through the weapons, which moves with the control layout.
    public GUITexture weaponButton;
    /// Shown only with three weapon buttons, and only with the cycle button.
    public Behaviour[] threeButtonElements;
    public Behaviour[] cycleButtonElements;
    /// The pads for thumbs, which the guide option hides, and the keys that show in their place.
    public Behaviour[] guideElements;
    public Behaviour[] keyElements;
    /// These turn red as the gauge empties.
    public Material[] gaugeTintMaterials;

    /// The skimmer, or the walker, is reeling from a hit and ignores the pads.
    public static bool counterAHitActive => counterItemA.Reeling;
    public static bool counterBPushActive => counterItemB.Reeling;

    public static int activeTurrets => turrets.ActiveCount;

    /// The most flares that he can carry.
    public static int itemBMax => TPFrontEndMenu.gameMode == TPGameMode.Easy ? MostFlaresWhenEasy : MostItems;

    /// Only a running game on the stage can be suspended.
    public static bool CanSuspend => playing && !TPInGameMenu.tutorialMode;

    /// The clocks of a new game wait for this, so that nothing happens behind the title card. His guns come alive as he
    /// lands, and rest again while he steers something else.
    public static bool HeroHasLanded => resuming || playerProp.enabled || counterMode != TPCounterMode.OnFoot;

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
        if (weaponButton != null)
            weaponButton.pixelInset = cycle ? CycleButtonPlace : CycleButtonPlaceBesideThree;
        threeButtonElements.SetEnabled(!cycle);
        cycleButtonElements.SetEnabled(cycle);
    }

    public void ApplyLayoutElements()
    {
        guideElements.SetEnabled(showPadZones);
        keyElements.SetEnabled(!showPadZones);
    }

    public void UpdateGaugeTint() => SetGaugeTint((GaugeMax - gauge) / GaugeMax / 2);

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
        Debug.Log("The level starts; frame time " + Time.deltaTime);
        if (!TPInGameMenu.tutorialMode)
            PlayerPrefs.SetInt(TPSaveKeys.GamesStarted, PlayerPrefs.GetInt(TPSaveKeys.GamesStarted) + 1);
        if (resuming)
            RestoreTurrets();
        ApplyButtonLayout();
        ApplyLayoutElements();
        StartCoroutine(GaugeTintProgram());
    }

    void OnApplicationQuit()
    {
        Debug.Log("Quitting during a game");
        SaveSuspendedGame();
    }

    /// The materials outlive the level, and the front end uses them too.
    void OnDisable() => SetGaugeTint(0);

    void SetGaugeTint(float red)
    {
        foreach (Material material in gaugeTintMaterials)
        {
            if (material != null)
                material.color = new Color(red, 0, 0, 1);
        }
    }

    static void FindSceneObjects()
    {
        heroTransform = TPScene.Find<Transform>(TPObjectNames.Player);
        playerFollower = heroTransform.GetComponent<TPAnimatedFollower>();
        playerProp = heroTransform.GetComponent<TPAnimatedProp>();
        counterItemA = TPScene.Find<TPCounterItemA>(TPObjectNames.Skimmer);
        counterItemB = TPScene.Find<TPCounterItemB>(TPObjectNames.Walker);
        turrets = new TPObjectRing<TPColliderActorB>(TPObjectNames.Turret, MostTurrets);
    }

    /// What no game keeps, not even a suspended one. The previous level may have ended in the middle of anything.
    static void ResetLevelValues()
    {
        TPTags.ForgetColliders();
        playing = true;
        paused = savingGame = stunned = gaugeEmpty = false;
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
        phaseTime = 0;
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
        tuning = table[phase];
        while (!HeroHasLanded)
            yield return null;
        for (;; phase = PhaseAfter(phase), phaseTime = 0)
        {
            tuning = table[phase];
            for (; phaseTime < tuning.duration; phaseTime += Time.deltaTime)
                yield return null;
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

using System;
using System.Collections;
using VexilEngine;

/// The second lesson: a ring of eight drones for each of the three weapons, then two each for flare and dome.
public class TPInGamePage2 : TPInGamePage
{
    const float FieldHalfSize = 130;
    const int ItemStock = 3;
    const int RoundsPerItem = 2;
    /// In units per second; only the drones of the third weapon move.
    const int LobDroneSpeed = 10;

    static readonly Vector3[] RingFar = Ring(60, 45);
    static readonly Vector3[] RingNear = Ring(45, 30);
    static readonly Vector3[] RingQuarter =
    {
        new Vector3(65, 0, 0), new Vector3(0, 0, 65), new Vector3(60, 0, 15), new Vector3(15, 0, 60),
        new Vector3(55, 0, 30), new Vector3(30, 0, 55), new Vector3(50, 0, 40), new Vector3(40, 0, 50),
    };

    static TPInGamePage2 instance;

    public TPEnemy1[] enemies;
    /// The groups of the HUD that are shown while the weapons are taught.
    public Transform[] weaponHints;
    /// The dome's button, and the flare's.
    public Transform itemAHint;
    public Transform itemBHint;

    /// Drones beaten in this round.
    int defeatCount;
    /// The rounds that have been begun.
    int step;

    public static bool active => instance != null && instance.enabled;

    /// The flare strikes all the drones.
    public static void DefeatAll()
    {
        for (int i = 0; active && i < instance.enemies.Length; i++)
            instance.enemies[i].PageDefeat();
    }

    protected override void Awake()
    {
        base.Awake();
        instance = this;
        foreach (TPEnemy1 drone in enemies)
            drone.Beaten += () => defeatCount++;
    }

    protected override IEnumerator Teach()
    {
        SetField(FieldHalfSize);
        step = 0;
        TPGameState.lives = TPGameState.MostLives;
        TPHud.ShowLives(TPGameState.lives);

        ShowWeaponHints(true);
        yield return WeaponRound(TPWeapon.Twin, TPLessonMessage.Twin, RingFar, 0);
        yield return WeaponRound(TPWeapon.Spread, TPLessonMessage.Spread, RingNear, 0);
        yield return WeaponRound(TPWeapon.Lob, TPLessonMessage.Lob, RingQuarter, LobDroneSpeed);
        ShowWeaponHints(false);
        TPGameState.playerProp.enabled = false;

        yield return StartCoroutine(ItemRounds(itemBHint, TPLessonMessage.Flare, RingQuarter));
        yield return StartCoroutine(ItemRounds(itemAHint, TPLessonMessage.Dome, RingNear));
        TearDown();
    }

    protected override void TearDown()
    {
        Park(enemies);
        TPStageObjects.stageProp.Withdraw();
        TPHud.ShowWeapon(TPWeapon.Twin);
    }

    /// Eight places clockwise from straight ahead: on the axes at one distance, on the diagonals at another in x and z.
    static Vector3[] Ring(float axis, float diagonal)
    {
        var places = new Vector3[8];
        for (int i = 0; i < places.Length; i++)
        {
            double angle = i * Math.PI / 4;
            var direction = new Vector3((float)Math.Round(Math.Sin(angle)), 0, (float)Math.Round(Math.Cos(angle)));
            places[i] = direction * (i % 2 == 0 ? axis : diagonal);
        }
        return places;
    }

    void ShowWeaponHints(bool shown)
    {
        foreach (Transform hint in weaponHints)
            TPInGameMenu.PlaceElement(hint, shown);
    }

    Coroutine WeaponRound(TPWeapon weapon, TPLessonMessage message, Vector3[] ring, int droneSpeed)
    {
        TPHud.ShowWeapon(weapon);
        TPGameState.playerProp.enabled = true;
        TPInGameMenu.ShowMessage(message, MessageHold);
        return StartCoroutine(Round(ring, droneSpeed));
    }

    IEnumerator ItemRounds(Transform button, TPLessonMessage message, Vector3[] ring)
    {
        TPInGameMenu.PlaceElement(button, true);
        TPInGameMenu.ShowMessage(message, MessageHold);
        for (int round = 0; round < RoundsPerItem; round++)
        {
            TPStageObjects.stageProp.Withdraw();
            TPHud.itemABusy = false;
            TPGameState.itemACount = TPGameState.itemBCount = ItemStock;
            TPHud.ShowItemA();
            TPHud.ShowItemB();
            yield return StartCoroutine(Round(ring, 0));
        }
        TPInGameMenu.PlaceElement(button, false);
    }

    IEnumerator Round(Vector3[] ring, int droneSpeed)
    {
        Debug.Log("The weapons lesson, round " + ++step);
        CentreHero();
        TPGameState.heroTransform.Face(new Vector3(1, 0, 1));
        SetDroneSpeed(droneSpeed);
        defeatCount = 0;
        for (int i = 0; i < enemies.Length; i++)
            Release(enemies[i], ring[i]);

        while (defeatCount < enemies.Length)
            yield return null;
        Cue();
        yield return new WaitForSeconds(StepPause);
    }
}

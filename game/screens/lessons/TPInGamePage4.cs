using System.Collections;
using VexilEngine;

/// The fourth lesson, in three steps: collect cogs, buy a turret, the skimmer or the walker, and try it on a stream of
/// drones.
public class TPInGamePage4 : TPInGamePage
{
    sealed class Step
    {
        public TPOffer offer;
        public Vector3[] targetPlaces;
        // In seconds.
        public float spawnInterval;
        public float waveTime;
    }

    const float FieldHalfSize = 100;
    const int DroneSpeed = 50;
    /// Drones come from between these values of x and z.
    const float CornerNear = 150;
    const float CornerFar = 200;
    static readonly Vector3 TargetPark = new Vector3(-300, -300, -300);

    static readonly Step[] Steps =
    {
        new Step
        {
            offer = TPOffer.Turret, spawnInterval = 3, waveTime = 20,
            targetPlaces = new[] { new Vector3(30, 5, 0), new Vector3(-30, 5, 0) },
        },
        new Step
        {
            offer = TPOffer.Skimmer, spawnInterval = 2, waveTime = 25,
            targetPlaces = new[] { new Vector3(0, 5, 60), new Vector3(-40, 5, -30), new Vector3(40, 5, -30) },
        },
        new Step
        {
            offer = TPOffer.Walker, spawnInterval = 1, waveTime = 25,
            targetPlaces = new[]
            {
                new Vector3(50, 5, 50), new Vector3(50, 5, -50), new Vector3(-50, 5, 50), new Vector3(-50, 5, -50),
            },
        },
    };

    /// The cogs.
    public TPScreenTarget[] targets;
    public TPEnemy1[] waveEnemies;
    /// Left out of the first step, in which the turret does the shooting.
    public Transform firePad;

    /// What this step is to buy, and the cogs held for it.
    TPOffer offer;
    int targetsCollected;
    bool stepsDone;

    /// This step's purchase has been made, which starts its wave.
    public bool spawning { get; private set; }

    /// The price of this step's purchase, in cogs.
    int targetsNeeded => (int)offer;

    public bool IsOnSale(TPOffer wanted) => wanted == offer && targetsCollected >= targetsNeeded && !spawning;

    public void Pay()
    {
        targetsCollected -= targetsNeeded;
        TPHud.SetDigit(targetsCollected);
        TPHud.HideMarker();
        spawning = true;
    }

    /// Offers the way back to the lessons' menu and the way out of the tutorial, once all steps have been done.
    public void ShowFinish()
    {
        if (!stepsDone)
            return;
        StartCoroutine(TPInGameMenu.FadeInElement(menu.exitButton.picture));
        OfferNext();
    }

    protected override void Awake()
    {
        base.Awake();
        foreach (TPScreenTarget cog in targets)
            cog.Touched += CountCog;
        foreach (TPEnemy1 drone in waveEnemies)
            drone.Trampled += () => targetsCollected++;
    }

    protected override IEnumerator Teach()
    {
        SetField(FieldHalfSize);
        SetDroneSpeed(DroneSpeed);
        TPGameState.itemACount = TPGameState.itemBCount = 0;
        TPInGameMenu.ShowMessage(TPLessonMessage.Cogs, MessageHold);

        foreach (Step step in Steps)
        {
            SetupStep(step);
            while (!spawning)
                yield return null;

            StartCoroutine(nameof(SpawnEnemies), step.spawnInterval);
            // The time is for the ride, not for the way to the vehicle.
            while (step.offer != TPOffer.Turret && !TPGameState.counterEngaged)
                yield return null;
            yield return new WaitForSeconds(step.waveTime);
            StopCoroutine(nameof(SpawnEnemies));
            TearDown();
            Cue();
            yield return new WaitForSeconds(StepPause);
        }
        stepsDone = true;
    }

    protected override void OnTaught() => ShowFinish();

    protected override void FinishLesson() => menu.StartCoroutine(menu.OpenMenu());

    protected override void TearDown()
    {
        stepsDone = false;
        Park(waveEnemies);
        foreach (TPScreenTarget target in targets)
        {
            target.enabled = false;
            target.transform.position = TargetPark;
        }
        TPGameState.turrets.DisableAll();
        TPHud.HideMarker();

        bool wasDriving = TPGameState.counterEngaged;
        TPGameState.counterItemA.Withdraw();
        TPGameState.counterItemB.Withdraw();
        if (wasDriving)
        {
            CentreHero();
            TPMusicPlayer.Play(TPMusicTrack.Tutorial);
        }
    }

    /// The cog that completes the price makes the shop's button appear.
    void CountCog()
    {
        TPHud.SetDigit(++targetsCollected);
        if (targetsCollected == targetsNeeded && !spawning)
            TPHud.OfferShop();
    }

    void SetupStep(Step step)
    {
        offer = step.offer;
        targetsCollected = 0;
        spawning = false;
        TPHud.SetDigit(0);

        bool mayFire = step.offer != TPOffer.Turret;
        TPInGameMenu.PlaceElement(firePad, mayFire);
        TPGameState.playerProp.enabled = mayFire;
        TPGameState.playerFollower.enabled = true;
        for (int i = 0; i < step.targetPlaces.Length; i++)
        {
            targets[i].transform.position = step.targetPlaces[i];
            targets[i].enabled = true;
        }
    }

    /// The drones go in turn; one that is still in the field holds up the rest.
    IEnumerator SpawnEnemies(float interval)
    {
        for (int next = 0;;)
        {
            if (!waveEnemies[next].enabled)
            {
                Release(waveEnemies[next],
                        new Vector3(Random.Range(CornerNear, CornerFar), 0, Random.Range(CornerNear, CornerFar)));
                next = (next + 1) % waveEnemies.Length;
            }
            yield return new WaitForSeconds(interval);
        }
    }
}

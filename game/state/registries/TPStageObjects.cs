using VexilEngine;

/// Holds everything that is fired or thrown, and sends it on its way from the right muzzle.
public class TPStageObjects : MonoBehaviour
{
    const int ShotCount = 20;
    const int LobCount = 5;
    const int ChargeCount = 10;
    const int WispCount = 12;

    /// Where the dome and the flare wait between two uses.
    public static readonly Vector3 ParkPosition = new Vector3(500, 600, 500);

    /// The hives' wisps, three to a hive. The tutorial has none.
    public static TPObjectRing<TPWanderer> wisps = new TPObjectRing<TPWanderer>();
    /// The dome.
    public static TPStageProp stageProp;

    static TPObjectRing<TPParticleBurst> leftBullets;
    static TPObjectRing<TPParticleBurst> rightBullets;
    static TPObjectRing<TPParticleEffectB> bolts;
    static TPObjectRing<TPStageMarker> lobs;
    static TPObjectRing<TPParticleTarget> charges;
    static TPActorC flare;
    /// The hero's hands. His aim clips pose them so that each one's x axis points outward, along the shot.
    static Transform rightMuzzle;
    static Transform leftMuzzle;
    static Transform skimmerMuzzle;
    static int nextWisp;

    /// A bullet from each of the hero's hands.
    public static void SpawnBurstPair()
    {
        leftBullets.Launch(leftMuzzle.position, -leftMuzzle.right.OnGround());
        rightBullets.Launch(rightMuzzle.position, rightMuzzle.right.OnGround());
    }

    /// A bolt from the skimmer's gun.
    public static void FireFromGunPoint()
    {
        bolts.Launch(skimmerMuzzle.position, TPGameState.counterItemA.transform.forward.OnGround());
    }

    /// A bolt from a turret.
    public static void FireFrom(Transform gun) => bolts.Launch(gun.position, gun.forward);

    /// Lobs a charge.
    public static void SpawnMarker() => lobs.Launch(rightMuzzle.position, rightMuzzle.right.OnGround());

    /// Lays the charge that a lob turns into when it lands. Whoever fires on the move soon has them all out. The oldest then
    /// moves there with the strength it has, and gains one hit more: without that, lobs are much weaker than bullets.
    public static void SpawnLandingMark(Vector3 position) => charges.Launch(position);

    /// Throws the dome.
    public static void ShowStageProp() => Throw(stageProp);

    /// Throws the flare.
    public static void ShowActorC() => Throw(flare);

    /// Releases a wisp; skips its turn when the next one is still flying.
    public static void SpawnWanderer(Vector3 position)
    {
        TPWanderer wisp = wisps[nextWisp];
        nextWisp = (nextWisp + 1) % wisps.Count;
        if (!wisp.enabled)
            wisp.Release(position);
    }

    /// The flare has gone off: the wisps near the hero burst.
    public static void ResetWanderers() => wisps.ForEachActive(wisp => wisp.ForceReset());

    /// The wisps near the hero tumble backward.
    public static void KnockBackWanderers() => wisps.ForEachActive(wisp => wisp.React());

    public static void SaveState()
    {
        PlayerPrefs.SetInt(TPSaveKeys.SavedBurstRingAIndex, leftBullets.NextSlot);
        PlayerPrefs.SetInt(TPSaveKeys.SavedBurstRingBIndex, rightBullets.NextSlot);
        PlayerPrefs.SetInt(TPSaveKeys.SavedLandingRingIndex, charges.NextSlot);
    }

    /// There is only one of each, so a dome that a resumed game left standing gives way to the new one.
    static void Throw(Behaviour item)
    {
        // He may have boarded a vehicle since he wound up.
        Transform thrower = TPStageDirector.target;
        item.enabled = false;
        item.transform.position = thrower == TPGameState.heroTransform ? rightMuzzle.position : thrower.position;
        item.enabled = true;
    }

    void Awake()
    {
        rightMuzzle = TPScene.Find<Transform>(TPObjectNames.RightMuzzle);
        leftMuzzle = TPScene.Find<Transform>(TPObjectNames.LeftMuzzle);
        skimmerMuzzle = TPScene.Find<Transform>(TPObjectNames.SkimmerMuzzle);
        leftBullets = new TPObjectRing<TPParticleBurst>(TPObjectNames.LeftBullet, ShotCount);
        rightBullets = new TPObjectRing<TPParticleBurst>(TPObjectNames.RightBullet, ShotCount);
        bolts = new TPObjectRing<TPParticleEffectB>(TPObjectNames.Bolt, ShotCount);
        lobs = new TPObjectRing<TPStageMarker>(TPObjectNames.Lob, LobCount);
        charges = new TPObjectRing<TPParticleTarget>(TPObjectNames.Charge, ChargeCount);
        wisps = new TPObjectRing<TPWanderer>(TPObjectNames.Wisp, TPInGameMenu.tutorialMode ? 0 : WispCount);
        stageProp = TPScene.Find<TPStageProp>(TPObjectNames.Dome);
        flare = TPScene.Find<TPActorC>(TPObjectNames.Flare);
        nextWisp = 0;
    }

    void Start()
    {
        if (TPGameState.resuming)
            stageProp.RestoreState();
    }

    void OnDisable() => wisps.DisableAll();
}

using VexilEngine;

/// Holds everything that is fired or thrown, and sends it on its way from the right muzzle.
public class TPStageObjects : MonoBehaviour
{
    const int ShotCount = 20;
    const int LobCount = 5;
    const int ChargeCount = 10;
    const int WandererCount = 12;

    /// Where the dome and the bomb wait between two uses.
    public static readonly Vector3 ParkPosition = new Vector3(500, 600, 500);

    /// The hives' wisps, three to a hive. The tutorial has none.
    public static TPObjectRing<TPWanderer> wanderers = new TPObjectRing<TPWanderer>();
    public static TPStageProp stageProp;

    static TPObjectRing<TPParticleBurst> leftBullets;
    static TPObjectRing<TPParticleBurst> rightBullets;
    static TPObjectRing<TPParticleEffectB> bolts;
    static TPObjectRing<TPStageMarker> lobs;
    static TPObjectRing<TPParticleTarget> charges;
    static TPActorC bomb;
    /// The hero's hands. His aim clips pose them so that each one's x axis points outward, along the shot.
    static Transform rightMuzzle;
    static Transform leftMuzzle;
    static Transform skimmerMuzzle;
    static int nextWanderer;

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

    /// Lays the charge that a lob turns into when it lands.
    public static void SpawnLandingMark(Vector3 position) => charges.Launch(position);

    /// Throws the dome.
    public static void ShowStageProp() => Throw(stageProp);

    /// Throws the bomb.
    public static void ShowActorC() => Throw(bomb);

    /// Skips its turn when the next wisp is still flying.
    public static void SpawnWanderer(Vector3 position)
    {
        TPWanderer wanderer = wanderers[nextWanderer];
        nextWanderer = (nextWanderer + 1) % wanderers.Count;
        if (!wanderer.enabled)
            wanderer.Release(position);
    }

    public static void ResetWanderers() => wanderers.ForEachActive(wanderer => wanderer.ForceReset());

    public static void KnockBackWanderers() => wanderers.ForEachActive(wanderer => wanderer.React());

    public static void SaveState()
    {
        PlayerPrefs.SetInt(TPSaveKeys.SavedBurstRingAIndex, leftBullets.NextSlot);
        PlayerPrefs.SetInt(TPSaveKeys.SavedBurstRingBIndex, rightBullets.NextSlot);
        PlayerPrefs.SetInt(TPSaveKeys.SavedLandingRingIndex, charges.NextSlot);
    }

    /// There is only one of each, so a dome that a resumed game left standing gives way to the new one.
    static void Throw(Behaviour item)
    {
        item.enabled = false;
        item.transform.position = rightMuzzle.position;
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
        wanderers = new TPObjectRing<TPWanderer>(TPTags.Wisp, TPInGameMenu.tutorialMode ? 0 : WandererCount);
        stageProp = TPScene.Find<TPStageProp>(TPObjectNames.Dome);
        bomb = TPScene.Find<TPActorC>(TPObjectNames.Bomb);
        nextWanderer = 0;
    }

    void Start()
    {
        if (TPGameState.resuming)
            stageProp.RestoreState();
    }

    void OnDisable() => wanderers.DisableAll();
}

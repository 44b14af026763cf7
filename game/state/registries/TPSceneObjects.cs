using VexilEngine;

/// Holds the level's shared particle effects and plays the next one of a kind where it is asked for.
public class TPSceneObjects : MonoBehaviour
{
    /// Just clear of the ground.
    const float GroundHeight = 0.1f;

    public static readonly Vector3 EffectParkPosition = new Vector3(-600, -700, -300);

    static TPParticleToggleB propEffect;
    static TPObjectRing<TPParticleEmitterB> markerBursts;
    static TPObjectRing<TPParticleToggle> groundBurstsA;
    static TPObjectRing<TPParticleToggle> groundBurstsB;
    static TPObjectRing<TPParticleToggle> groundBurstsC;
    static TPObjectRing<TPParticleToggleC> facingFlashesA;
    static TPObjectRing<TPParticleToggleC> facingFlashesB;

    /// The dome's field.
    public static void SpawnPropEffect(Vector3 position)
    {
        propEffect.transform.position = position;
        propEffect.enabled = true;
    }

    public static void EndPropEffect() => propEffect.SetEnabled(false);

    /// A lob that hits something before it lands.
    public static void SpawnMarkerBurst(Vector3 position) => markerBursts.Launch(position.AtHeight(GroundHeight));

    /// The remains of a mite, a drone or a hopper.
    public static void SpawnGroundBurstA(Vector3 position) => groundBurstsA.Launch(position.AtHeight(GroundHeight));

    /// The remains of a gulper.
    public static void SpawnGroundBurstB(Vector3 position) => groundBurstsB.Launch(position.AtHeight(GroundHeight));

    /// The remains of a hive or a warden.
    public static void SpawnGroundBurstC(Vector3 position) => groundBurstsC.Launch(position.AtHeight(GroundHeight));

    /// A wisp bursting.
    public static void SpawnFacingFlashA(Vector3 position, Transform lookAt)
    {
        facingFlashesA.Launch(position, lookAt.position - position);
    }

    /// A rocket bursting.
    public static void SpawnFacingFlashB(Vector3 position, Transform lookAt)
    {
        facingFlashesB.Launch(position, lookAt.position - position);
    }

    void Awake()
    {
        propEffect = TPScene.Find<TPParticleToggleB>(TPObjectNames.PropEffect);
        markerBursts = new TPObjectRing<TPParticleEmitterB>(TPObjectNames.MarkerBurst, 3);
        groundBurstsA = new TPObjectRing<TPParticleToggle>(TPObjectNames.GroundBurstA, 15);
        if (TPInGameMenu.tutorialMode)
            return;
        groundBurstsB = new TPObjectRing<TPParticleToggle>(TPObjectNames.GroundBurstB, 3);
        groundBurstsC = new TPObjectRing<TPParticleToggle>(TPObjectNames.GroundBurstC, 6);
        facingFlashesA = new TPObjectRing<TPParticleToggleC>(TPObjectNames.FacingFlashA, 10);
        facingFlashesB = new TPObjectRing<TPParticleToggleC>(TPObjectNames.FacingFlashB, 4);
    }
}

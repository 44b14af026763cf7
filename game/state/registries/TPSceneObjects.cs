using VexilEngine;

/// Holds the level's shared particle effects and plays the next one of a kind where it is asked for.
public class TPSceneObjects : MonoBehaviour
{
    /// Just clear of the ground.
    const float GroundHeight = 0.1f;

    public static readonly Vector3 EffectParkPosition = new Vector3(-600, -700, -300);

    static TPParticleToggleB domeField;
    static TPObjectRing<TPParticleEmitterB> lobBursts;
    static TPObjectRing<TPParticleToggle> smallRemains;
    static TPObjectRing<TPParticleToggle> gulperRemains;
    static TPObjectRing<TPParticleToggle> tallRemains;
    static TPObjectRing<TPParticleToggleC> wispFlashes;
    static TPObjectRing<TPParticleToggleC> rocketFlashes;

    /// The dome's field.
    public static void SpawnPropEffect(Vector3 position)
    {
        domeField.transform.position = position;
        domeField.enabled = true;
    }

    public static void EndDomeField() => domeField.SetEnabled(false);

    /// A lob that hits something before it lands.
    public static void SpawnMarkerBurst(Vector3 position) => lobBursts.Launch(position.AtHeight(GroundHeight));

    /// The remains of a mite, a drone or a hopper.
    public static void SpawnGroundBurstA(Vector3 position) => smallRemains.Launch(position.AtHeight(GroundHeight));

    /// The remains of a gulper.
    public static void SpawnGroundBurstB(Vector3 position) => gulperRemains.Launch(position.AtHeight(GroundHeight));

    /// The remains of a hive or a warden.
    public static void SpawnGroundBurstC(Vector3 position) => tallRemains.Launch(position.AtHeight(GroundHeight));

    /// A wisp bursting.
    public static void SpawnFacingFlashA(Vector3 position, Transform lookAt)
    {
        wispFlashes.Launch(position, lookAt.position - position);
    }

    /// A rocket bursting.
    public static void SpawnFacingFlashB(Vector3 position, Transform lookAt)
    {
        rocketFlashes.Launch(position, lookAt.position - position);
    }

    void Awake()
    {
        domeField = TPScene.Find<TPParticleToggleB>(TPObjectNames.PropEffect);
        lobBursts = new TPObjectRing<TPParticleEmitterB>(TPObjectNames.MarkerBurst, 3);
        smallRemains = new TPObjectRing<TPParticleToggle>(TPObjectNames.GroundBurstA, 15);
        if (TPInGameMenu.tutorialMode)
            return;
        gulperRemains = new TPObjectRing<TPParticleToggle>(TPObjectNames.GroundBurstB, 3);
        tallRemains = new TPObjectRing<TPParticleToggle>(TPObjectNames.GroundBurstC, 6);
        wispFlashes = new TPObjectRing<TPParticleToggleC>(TPObjectNames.FacingFlashA, 10);
        rocketFlashes = new TPObjectRing<TPParticleToggleC>(TPObjectNames.FacingFlashB, 4);
    }
}

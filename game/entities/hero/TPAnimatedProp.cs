using System.Collections;
using VexilEngine;

/// The hero's guns: while the fire pad is held he faces that way and fires the chosen weapon.
public class TPAnimatedProp : TPActor
{
    /// In seconds. At thirty frames a second he fires in every fourth.
    const float ShotInterval = 0.13f;

    /// The weapon whose pose he holds; null when he is doing something else. He needs one beat to take up a pose.
    public static TPWeapon? aimedLevel;

    /// The muzzle flashes of the first two weapons.
    public Renderer[] twinFlashes;
    public Renderer[] spreadFlashes;
    /// Loops for as long as he aims.
    public AudioSource aimAudio;

    /// The game time from which he may fire again.
    float nextShot;

    protected override void OnEnable()
    {
        base.OnEnable();
        aimedLevel = null;
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        if (aimAudio != null)
            aimAudio.Stop();
        if (gameObject.active)
            LowerGuns();
    }

    void Update()
    {
        if (TPGameState.stunned || !TPGameState.padBActive)
        {
            if (aimAudio.isPlaying)
                aimAudio.Stop();
            // While the legs work, they choose between running and standing.
            if (!TPGameState.playerFollower.enabled)
                LowerGuns();
            return;
        }
        if (TPHud.itemAnimating)
            return;

        TPGameState.playerFollower.trailEmitter.SetEmitting(false);
        cachedTransform.Face(TPGameState.padBDirection);
        if (Time.time >= nextShot)
            AimShot();
        if (!aimAudio.isPlaying)
            aimAudio.Play();
    }

    static void LowerGuns()
    {
        if (aimedLevel != null)
            TPGameState.playerFollower.StandStill();
    }

    void AimShot()
    {
        // By as much as a long frame makes one shot late, the next may come sooner.
        nextShot = Mathf.Max(nextShot, Time.time - Time.deltaTime) + ShotInterval;
        TPScoreReporter.shotCount++;
        TPAnimatedFollower.walkClipOn = false;
        TPWeapon weapon = TPGameState.weaponLevel;
        if (aimedLevel == weapon)
        {
            Fire(weapon);
        }
        else
        {
            aimedLevel = weapon;
            TPPlayer.instance.heroAnimation.PlayLoop(TPClips.Aim(weapon));
        }
    }

    void Fire(TPWeapon weapon)
    {
        if (weapon == TPWeapon.Lob)
        {
            TPStageObjects.SpawnMarker();
            return;
        }
        TPStageObjects.SpawnBurstPair();
        // On a slow machine the last flash is only about to end.
        StopCoroutine(nameof(MuzzleFlash));
        StartCoroutine(nameof(MuzzleFlash), weapon == TPWeapon.Twin ? twinFlashes : spreadFlashes);
    }

    IEnumerator MuzzleFlash(Renderer[] flashes)
    {
        flashes.SetShown(true);
        yield return null;
        flashes.SetShown(false);
    }
}

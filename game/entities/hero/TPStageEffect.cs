using System.Collections;
using VexilEngine;

/// The rocket launcher. While it is enabled it rides on the hero's shoulder and steers him itself, more slowly and with
/// heavy steps. When the rockets are spent he throws it away.
public class TPStageEffect : TPActor
{
    /// At this many rockets it begins to smoke.
    public const int LowAmmo = 5;
    public const int MostAmmo = 34;

    const float ReloadTime = 0.25f;
    // In units per second, and the seconds between two steps at those speeds.
    const float WalkingSpeed = 85;
    const float AimingSpeed = 57;
    const float WalkingStepTime = 0.3f;
    const float AimingStepTime = 0.6f;
    const float StepTimeChange = 0.03f;
    /// Below his usual speed, so that he dashes off when he is rid of it.
    const float SpeedWhenDropped = 75;
    const int FadeSteps = 10;
    const int Carried = 1;
    const int NotCarried = 2;
    static readonly Vector3 ParkPosition = new Vector3(-500, 500, -500);

    public static int ammo;

    /// The bone that carries it, and how it sits there.
    public Transform mount;
    public Vector3 mountedPosition = new Vector3(-5.7f, 0, -7);
    public Vector3 mountedAngles = new Vector3(0, 200, 270);
    /// Where the first rocket leaves; they alternate sides.
    public Vector3 muzzle = new Vector3(2.8f, 2, 0);
    /// Fired in turn.
    public TPColliderActor[] projectiles;
    public ParticleEmitter[] smoke;
    public Renderer bodyRenderer;
    public Material normalMaterial;
    public Material fadeMaterial;

    int shotsFired;
    bool firing;
    float speed;
    float stepInterval;

    bool IsCarried => TPGameState.counterMode == TPCounterMode.Launcher;

    static Animation HeroAnimation => TPPlayer.instance.heroAnimation;

    public static void SaveState()
    {
        bool carried = TPGameState.counterMode == TPCounterMode.Launcher;
        PlayerPrefs.SetInt(TPSaveKeys.SavedEffectFlag, carried ? Carried : NotCarried);
        if (carried)
            PlayerPrefs.SetInt(TPSaveKeys.SavedEffectState, ammo);
    }

    public void RestoreState() => PickUp(TPSaveKeys.ReadInt(TPSaveKeys.SavedEffectState, 1, MostAmmo));

    public void PickUp(int rockets)
    {
        ammo = rockets;
        enabled = true;
    }

    /// Leaves it on the stage with the rockets it has.
    public void DropAt(Vector3 position)
    {
        if (ammo > 0)
            ((TPParticleActor)TPItemDrops.launchers.Drop(position))?.Load(ammo);
        PutDown();
        Park();
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        TPGameState.counterMode = TPCounterMode.Launcher;
        TPPlayer.SetOnFoot(false);
        TPHud.ShowWeaponButtons(false);
        cachedTransform.parent = mount;
        cachedTransform.localEulerAngles = mountedAngles;
        cachedTransform.localPosition = mountedPosition;
        bodyRenderer.material = normalMaterial;
        smoke.SetEmitting(ammo <= LowAmmo);

        shotsFired = 0;
        firing = false;
        speed = WalkingSpeed;
        stepInterval = WalkingStepTime;
        StartCoroutine(StepSound());
        StartCoroutine(SpeedRamp());
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllCoroutines();
        TPHud.ShowWeaponButtons(true);
    }

    void Update()
    {
        if (!IsCarried)
            return;
        if (!TPGameState.stunned)
            Steer(TPGameState.heroTransform);
        TPGameState.playerFollower.KeepInField();
    }

    void Steer(Transform hero)
    {
        TPGameState.playerFollower.trailEmitter.SetEmitting(TPGameState.padAActive || TPGameState.padBActive);
        if (TPGameState.padBActive)
        {
            hero.Face(TPGameState.padBDirection);
            HeroAnimation.PlayLoop(TPClips.LauncherAim);
            if (!firing)
                StartCoroutine(Fire());
        }
        else if (TPGameState.padAActive)
        {
            hero.Face(TPGameState.padADirection);
            HeroAnimation.PlayLoop(TPClips.Run);
        }
        else
        {
            HeroAnimation.PlayLoop(TPClips.LauncherIdle);
        }
        if (TPGameState.padAActive)
            hero.position += TPGameState.padADirection * (speed * Time.deltaTime);
    }

    void PutDown()
    {
        TPGameState.counterMode = TPCounterMode.OnFoot;
        TPGameState.forwardSpeed = SpeedWhenDropped;
        TPPlayer.SetOnFoot(TPGameState.playing);
        HeroAnimation.PlayOnce(TPClips.LauncherEnd);
        cachedTransform.parent = null;
        smoke.SetEmitting(false);
    }

    void Park()
    {
        cachedTransform.position = ParkPosition;
        enabled = false;
    }

    IEnumerator Fire()
    {
        firing = true;
        Vector3 tube = shotsFired % 2 == 0 ? muzzle : new Vector3(-muzzle.x, muzzle.y, muzzle.z);
        TPColliderActor rocket = projectiles[shotsFired++ % projectiles.Length];
        rocket.transform.position = cachedTransform.TransformPoint(tube);
        rocket.enabled = true;
        smoke.SetEmitting(--ammo <= LowAmmo);

        yield return new WaitForSeconds(ReloadTime);
        firing = false;
        if (ammo > 0)
            yield break;
        PutDown();
        StartCoroutine(FadeOut());
        StartCode(ThrowAway);
    }

    IEnumerator ThrowAway(TPCode code)
    {
        code.StartHere();
        yield return code.MoveInArc(TPGround.RandomOffset(65), 60, 80, 1);
        Park();
    }

    IEnumerator FadeOut()
    {
        bodyRenderer.material = fadeMaterial;
        for (int step = 1; step <= FadeSteps; step++)
        {
            fadeMaterial.color = new Color(1, 1, 1, 1 - (float)step / FadeSteps);
            yield return new WaitForSeconds(0.12f);
        }
    }

    IEnumerator SpeedRamp()
    {
        while (true)
        {
            if (TPGameState.padBActive)
            {
                speed = Mathf.Max(speed - 8, AimingSpeed);
                stepInterval = speed > AimingSpeed ? stepInterval + StepTimeChange : AimingStepTime;
            }
            else
            {
                speed = Mathf.Min(speed + 14, WalkingSpeed);
                stepInterval = speed < WalkingSpeed ? stepInterval - StepTimeChange : WalkingStepTime;
            }
            yield return new WaitForSeconds(0.3f);
        }
    }

    IEnumerator StepSound()
    {
        while (IsCarried)
        {
            if (TPGameState.padAActive)
                TPSoundBank.Play(TPSound.Step);
            yield return new WaitForSeconds(stepInterval);
        }
    }
}

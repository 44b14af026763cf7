using System.Collections;
using VexilEngine;

/// The hero's legs: the move pad makes him run. Aiming slows him down, and letting go of the aim gives a short dash.
public class TPAnimatedFollower : TPActor
{
    // In units per second.
    const float AimingSpeed = 72;
    const float BrakedDashSpeed = 86;
    const float DashSpeed = 148;
    const float SlowDownStep = 8;
    const int DashSteps = 12;
    // Of the clips.
    const float AimingClipSpeed = 0.8f;
    const float RunningClipSpeed = 1.4f;
    const float DashClipSpeed = 1.7f;

    /// The run clip is playing. Whoever plays another clip clears this.
    public static bool walkClipOn;

    /// The dust at his heels.
    public ParticleEmitter trailEmitter;
    /// His shadow, and the ring of light around him.
    public Transform marker;
    public Transform groundMarker;

    float animSpeed;

    static Animation BodyAnimation => TPPlayer.instance.heroAnimation;

    /// Holds him inside the arena and brings the camera and the ground marks along.
    public void KeepInField()
    {
        TPCameraZoom.Follow(transform, transform);
        marker.PlaceUnder(transform.position);
        groundMarker.PlaceUnder(transform.position, 0.1f);
    }

    public void StandStill()
    {
        trailEmitter.SetEmitting(false);
        BodyAnimation.PlayLoop(TPClips.Idle);
        walkClipOn = false;
        TPAnimatedProp.aimedLevel = null;
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        walkClipOn = false;
        StartCoroutine(nameof(SpeedRegulator));
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        // A dash runs out by itself; cut short, it would leave him at its speed.
        StopCoroutine(nameof(SpeedRegulator));
        trailEmitter.SetEmitting(false);
        if (walkClipOn && gameObject.active)
            StandStill();
    }

    void Start() => ApplyAnimSpeed(RunningClipSpeed);

    void Update()
    {
        if (!TPGameState.stunned)
        {
            if (TPGameState.padAActive)
                Run();
            else if (!TPGameState.padBActive && !TPHud.itemAnimating)
                StandStill();
        }
        KeepInField();
    }

    /// While he aims he moves without turning, and keeps his aiming pose.
    void Run()
    {
        if (!TPGameState.padBActive)
        {
            if (!TPHud.itemAnimating && !walkClipOn)
            {
                BodyAnimation.PlayLoop(TPClips.Run);
                trailEmitter.SetEmitting(true);
                walkClipOn = true;
            }
            TPAnimatedProp.aimedLevel = null;
            cachedTransform.Face(TPGameState.padADirection);
        }
        cachedTransform.position += TPGameState.padADirection * (TPGameState.forwardSpeed * Time.deltaTime);
    }

    void ApplyAnimSpeed(float speed)
    {
        animSpeed = speed;
        BodyAnimation[TPClips.Run].speed = speed;
        for (TPWeapon weapon = TPWeapon.Twin; weapon <= TPWeapon.Lob; weapon++)
            BodyAnimation[TPClips.Aim(weapon)].speed = speed;
    }

    IEnumerator SpeedRegulator()
    {
        var interval = new WaitForSeconds(0.2f);
        while (true)
        {
            yield return interval;
            if (TPGameState.padBActive && TPGameState.forwardSpeed > AimingSpeed)
                SlowDown();
            else if (!TPGameState.padBActive && TPGameState.forwardSpeed < TPGameState.HeroSpeed)
                StartCoroutine(nameof(Boost));
        }
    }

    void SlowDown()
    {
        StopCoroutine(nameof(Boost));
        float speed = TPGameState.forwardSpeed > TPGameState.HeroSpeed ? BrakedDashSpeed : TPGameState.forwardSpeed;
        TPGameState.forwardSpeed = Mathf.Max(speed - SlowDownStep, AimingSpeed);
        ApplyAnimSpeed(Mathf.Max(animSpeed - 0.2f, AimingClipSpeed));
    }

    IEnumerator Boost()
    {
        ApplyAnimSpeed(DashClipSpeed);
        for (int step = 1; step <= DashSteps; step++)
        {
            TPGameState.forwardSpeed = Mathf.Lerp(DashSpeed, TPGameState.HeroSpeed, (float)step / DashSteps);
            yield return new WaitForSeconds(0.04f);
        }
        ApplyAnimSpeed(RunningClipSpeed);
    }
}

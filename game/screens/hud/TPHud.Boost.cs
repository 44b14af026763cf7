using System.Collections;
using VexilEngine;
using static TPGameState;

/// The skimmer's boost. It lasts while its button is held and its gauge has charge, and then the gauge refills.
public partial class TPHud
{
    // Points of the gauge: used every 0.1 s, regained every 0.05 s, and needed for a kick from a finger that was
    // already down.
    const float BoostDrainStep = 1.8f;
    const float BoostRefillStep = 0.6f;
    const float LeastChargeForKick = 10;

    // In units per second.
    const int BoostKick = 450;
    const int BoostFade = 15;
    const int SpeedAfterBoost = 10;
    const int SpeedRecovery = 10;

    /// How fast the skimmer turns after the pad, during a boost and after one.
    const float BoostTurnRate = 5;
    const float CruiseTurnRate = 10;

    static readonly Rect BoostIndicatorUp = new Rect(440, 3, 36, 36);
    static readonly Rect BoostIndicatorDown = new Rect(442, 5, 32, 32);
    static readonly Color RefillFlash = new Color(1, 1, 1, 0.5f);

    /// The area that is touched, and the picture in the middle of it.
    public GUITexture boostButton;
    /// In the skimmer, the fingers that would aim boost.
    public GUITexture boostCursorArea;
    public GUITexture boostIndicator;

    /// The finger on the button has found the gauge empty, and gets nothing of the refill.
    bool boostSpent;
    /// The last frame in which a finger was on the button.
    int boostTouchFrame;

    static void SetSkimmerSpeed(int value)
    {
        speed = value;
        blastKnockDistance = value / 3f;
    }

    void HandleBoost(Touch touch)
    {
        bool isOnButton = boostButton.HitTest(touch.position) || boostCursorArea.HitTest(touch.position);
        if (counterMode != TPCounterMode.Skimmer || !IsRunning || !isOnButton)
            return;
        bool pressed = touch.phase == TouchPhase.Began;
        bool slidOn = Time.frameCount > boostTouchFrame + 1;
        boostTouchFrame = Time.frameCount;
        if (pressed || slidOn)
            boostSpent = boostCharge <= 0;

        if (touch.IsLifted())
            ReleaseBoost();
        else if (!TPCounterItemA.boostActive && !boostSpent && boostCharge > 0)
            StartBoost(pressed || boostCharge >= LeastChargeForKick);
    }

    void StartBoost(bool kick)
    {
        counterItemA.boostEmitters.SetEmitting(true);
        boostIndicator.pixelInset = BoostIndicatorDown;
        TPCameraFollower.followDistance = BoostTurnRate;
        TPCameraZoom.PunchZoom();
        counterItemA.PlayBodyAnimation(TPSkimmerMotion.BoostStart);
        TPCounterItemA.boostActive = true;

        if (kick)
            StartCoroutine(nameof(BoostSpeed));
        StopCoroutine(nameof(BoostDrain));
        StartCoroutine(nameof(BoostDrain));
    }

    /// Letting go of a boost brakes hard.
    void ReleaseBoost()
    {
        if (TPCounterItemA.boostActive)
            EndBoost(SpeedAfterBoost);
    }

    void EndBoost(int speedLeft)
    {
        StopCoroutine(nameof(BoostDrain));
        StopCoroutine(nameof(BoostSpeed));
        StopCoroutine(nameof(BoostRefill));
        TPCameraFollower.followDistance = CruiseTurnRate;
        speedTarget = BoltSpeed;
        SetSkimmerSpeed(speedLeft);
        StartCoroutine(nameof(BoostRefill));
    }

    IEnumerator BoostSpeed()
    {
        TPSoundBank.Play(TPSound.Boost);
        speedTarget = BoostKick;
        SetSkimmerSpeed(BoostKick);
        for (int i = 0; i < 10; i++)
        {
            speed -= BoostFade;
            yield return new WaitForSeconds(0.1f);
        }
        SetSkimmerSpeed(speed);
    }

    IEnumerator BoostDrain()
    {
        StopCoroutine(nameof(BoostRefill));
        counterItemA.refillEmitters.SetEmitting(false);
        boostGauge.color = TPPictures.Plain;
        while (TPCounterItemA.boostActive && boostCharge > 0)
        {
            boostCharge -= BoostDrainStep;
            UpdateBoostGauge();
            yield return new WaitForSeconds(0.1f);
        }
        boostSpent = true;
        EndBoost(SkimmerSpeed);
    }

    IEnumerator BoostRefill()
    {
        boostIndicator.pixelInset = BoostIndicatorUp;
        counterItemA.refillEmitters.SetEmitting(true);
        counterItemA.boostEmitters.SetEmitting(false);
        TPCounterItemA.boostActive = false;
        counterItemA.PlayBodyAnimation(TPSkimmerMotion.BoostEnd);

        for (int i = 0; i < 15; i++)
        {
            speed = Mathf.Min(speed + SpeedRecovery, SkimmerSpeed);
            yield return new WaitForSeconds(0.05f);
        }
        SetSkimmerSpeed(SkimmerSpeed);

        for (bool flash = true; boostCharge < VehicleGaugeMax && counterEngaged; flash = !flash)
        {
            boostCharge = Mathf.Min(boostCharge + BoostRefillStep, VehicleGaugeMax);
            UpdateBoostGauge();
            boostGauge.color = flash ? RefillFlash : TPPictures.Plain;
            yield return new WaitForSeconds(0.05f);
        }
        boostGauge.color = TPPictures.Plain;
        counterItemA.refillEmitters.SetEmitting(false);
    }
}

using System.Collections;
using VexilEngine;

/// The lamplighter, whom the player steers. This part keeps the beacon's gauge, ends the game and puts the hero back
/// into a suspended game; what hurts him is in the other part.
public partial class TPPlayer : TPActor
{
    const float FirstRegenerationDelay = 10;
    const float RegenerationInterval = 15;
    const int RegenerationPoints = 6;
    const float RegenerationStepTime = 0.1f;
    const float BlinkTime = 0.1f;
    const float EndMessageTime = 3.5f;
    static readonly Color GaugeFlashColor = new Color(1, 1, 1, 0.5f);
    /// Where the hero waits while he sits in a vehicle.
    static readonly Vector3 BelowStage = new Vector3(0, -100, 0);

    public static TPPlayer instance;

    /// Seconds for which the gauge bar goes on flashing.
    static float gaugeFlashTime;

    public Animation heroAnimation;
    /// The renderer whose colour blinks after a hit.
    public Renderer bodyRenderer;
    /// The rocket launcher. The tutorial has none.
    public TPStageEffect stageEffect;
    public AudioClip hitClip;
    public AudioClip endClip;
    /// Of the beacon's tower, whose flame dies with the gauge.
    public Animation beaconAnimation;
    /// The beacon's bar on the HUD.
    public GUITexture gaugeBar;
    /// Enabled when the game ends: the record panel and the end-of-game screen.
    public Behaviour[] endScreens;

    /// Drains or refills the gauge, within its limits.
    public static void ChangeGauge(float points)
    {
        TPGameState.gauge = Mathf.Clamp(TPGameState.gauge + points, 0, TPGameState.GaugeMax);
        UpdateGauge();
    }

    public static void UpdateGauge()
    {
        TPScoreReporter.WatchGauge();
        instance.gaugeBar.SetWidth(TPGameState.gauge);
    }

    /// Makes the gauge bar flash for at least this long from now.
    public static void FlashGauge(float seconds)
    {
        bool flashing = gaugeFlashTime > 0;
        gaugeFlashTime = Mathf.Max(gaugeFlashTime, seconds);
        if (!flashing)
            instance.StartCoroutine(instance.GaugeFlash());
    }

    /// Lets the pads move the hero and fire his guns, or takes them away from him.
    public static void SetOnFoot(bool on)
    {
        TPGameState.playerFollower.enabled = on;
        TPGameState.playerProp.enabled = on;
    }

    /// Plays a clip that the running and aiming clips must start afresh after.
    public static void Interrupt(string clip)
    {
        instance.heroAnimation.PlayOnce(clip);
        TPAnimatedFollower.walkClipOn = false;
        TPAnimatedProp.aimedLevel = null;
    }

    public static void SaveState() => TPSavedObject.Player.SavePose(TPGameState.heroTransform);

    /// He climbs into a vehicle, leaving his launcher behind.
    public void Board()
    {
        DropLauncher();
        StopReeling();
        SetOnFoot(false);
        cachedTransform.position = BelowStage;
    }

    /// A spire has found the gauge empty.
    public void EndGameByGauge()
    {
        TPGameState.gaugeEmpty = true;
        beaconAnimation.PlayOnce(TPClips.Defeat);
        FinishGame(TPBigMessage.BeaconOut);
    }

    protected override void Awake()
    {
        base.Awake();
        instance = this;
        ResetFlags();
    }

    static void ResetFlags()
    {
        protection = TPProtection.None;
        inShelter = false;
        gaugeFlashTime = 0;
    }

    void Start()
    {
        UpdateGauge();
        bodyRenderer.material.color = RestColor;
        // Before the restore, which starts it afresh if he is in a vehicle.
        StartCoroutine(nameof(Regenerate));
        if (TPGameState.resuming)
            RestoreState();
    }

    void RestoreState()
    {
        TPSavedObject.Player.RestorePose(cachedTransform);
        SetOnFoot(true);
        TPGameState.counterItemB.RestoreState();
        TPGameState.counterItemA.RestoreState();
        if (TPGameState.counterMode == TPCounterMode.Launcher)
            stageEffect.RestoreState();
    }

    void DropLauncher()
    {
        if (TPGameState.counterMode == TPCounterMode.Launcher)
            stageEffect.DropAt(cachedTransform.position);
    }

    /// The last life is lost.
    void EndGame()
    {
        DropLauncher();
        TPSoundBank.Play(endClip);
        FinishGame(TPBigMessage.GameOver);
        heroAnimation.PlayOnce(TPClips.Defeat);
        // So that he lies on the ground and not in it.
        cachedTransform.position += Vector3.up * 2;
    }

    void FinishGame(TPBigMessage ending)
    {
        TPGameState.playing = false;
        StopCoroutine(nameof(Regenerate));
        TPHud.StartEndSequence(ending, EndMessageTime);
        TPHud.FinishGame();
        StartCoroutine(GameOverHandoff());
        endScreens.SetEnabled(true);
    }

    /// Everything stands still and the camera begins to circle.
    IEnumerator GameOverHandoff()
    {
        TPGameState.forwardSpeed = TPGameState.walkerSpeed = 0;
        TPGameState.counterItemA.enabled = false;
        TPGameState.counterItemB.enabled = false;
        yield return TPWait.EndOfFrame;

        TPMusicPlayer.Play(TPMusicTrack.GameOver);
        TPScene.Find<TPStageDirector>(TPObjectNames.StageManager).enabled = false;
        TPScene.Find<TPStageObjects>(TPObjectNames.StageManager).enabled = false;
        TPScene.Find<TPCameraZoom>(TPObjectNames.CameraRig).enabled = false;
        TPScene.Find<TPCameraMotion>(TPObjectNames.CameraRig).enabled = true;
    }

    IEnumerator Regenerate()
    {
        yield return new WaitForSeconds(FirstRegenerationDelay);
        while (true)
        {
            int points = TPGameState.gauge < TPGameState.GaugeMax ? RegenerationPoints : 0;
            for (int point = 0; point < points; point++)
            {
                FlashGauge(RegenerationPoints * RegenerationStepTime);
                ChangeGauge(1);
                yield return new WaitForSeconds(RegenerationStepTime);
            }
            TPGameState.CheckGaugeWarnings();
            yield return new WaitForSeconds(RegenerationInterval);
        }
    }

    IEnumerator GaugeFlash()
    {
        for (; gaugeFlashTime > 0; gaugeFlashTime -= BlinkTime)
        {
            gaugeBar.color = GaugeFlashColor;
            yield return new WaitForSeconds(BlinkTime / 2);
            gaugeBar.color = TPPictures.Plain;
            yield return new WaitForSeconds(BlinkTime / 2);
        }
    }
}

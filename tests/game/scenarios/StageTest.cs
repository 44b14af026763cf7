using System.Collections;
using VexilEngine;

/// The base of tests on the stage. The hero starts at the origin.
public abstract class StageTest : GameTest
{
    protected readonly Thumb moveThumb = new Thumb(1, () => Hud.movePad);
    protected readonly Thumb fireThumb = new Thumb(2, () => Hud.firePad);

    protected static Transform Hero => TPGameState.heroTransform;
    protected static TPHud Hud => Find<TPHud>();

    protected static Vector3 Ahead(float distance) => new Vector3(0, 0, distance);

    /// For the rest of the level.
    protected static void ProtectHero() => TPPlayer.BeginProtection(TPProtection.Suspension);

    /// Spares a long wait the cost of drawing. No creature is in view from now on.
    protected static void StopDrawing() => TPCameraZoom.viewCamera.enabled = false;

    /// Keeps the notices that open a game from being shown.
    protected static void SkipOpeningNotices() => Find<TPRendererToggle>().StopAllPrograms();

    protected static void StopRegeneration() => TPPlayer.instance.StopCoroutine("Regenerate");

    /// The names of the tunes that play now.
    protected static string Music()
    {
        string playing = "";
        for (int i = 0; i < 6; i++)
        {
            AudioSource source = TPScene.Find<AudioSource>(TPObjectNames.MusicObject + i);
            playing += source.isPlaying ? source.clip.name : "";
        }
        return playing;
    }

    protected static TPEnemy Place(TPEnemyPool pool, Vector3 position)
    {
        TPEnemy enemy = pool.Spawn(position, pool.kind.poolSize);
        enemy.transform.Face(TPStageDirector.target.position - position);
        return enemy;
    }

    /// Comes with one warden.
    protected static TPGaugeTriggerA RaiseSpire(Vector3 position)
    {
        TPGameState.tuning.escortCount = 1;
        TPGameState.tuning.drainSteps = 6;
        return TPStageDirector.triggers.LaunchFree(position);
    }

    /// A game in which the hero has landed and nothing else will come by itself.
    protected Coroutine QuietGame(TPGameMode mode) => StartCoroutine(Begin(mode, waves: false));

    protected Coroutine FullGame(TPGameMode mode) => StartCoroutine(Begin(mode, waves: true));

    /// Suspends the game and continues it in a fresh level. It then stands at the start of the countdown.
    protected Coroutine SuspendAndResume()
    {
        TPGameState.SaveSuspendedGame();
        return Resume();
    }

    protected Coroutine Resume() => StartCoroutine(Load(resuming: true));

    /// One bolt that starts just short of the victim.
    protected Coroutine Shoot(Component victim)
    {
        transform.position = victim.transform.position + new Vector3(0, 6, -10);
        TPStageObjects.FireFrom(transform);
        return Frames(3);
    }

    /// Raises spires side by side and shoots them down. They have dropped their items when it is over.
    protected Coroutine BreakSpires(int count) => StartCoroutine(RaiseAndBreak(count));

    /// Presses a button by mouse, which fires no shot.
    protected Coroutine Click(GUITexture button) => StartCoroutine(TapWithMouse(button));

    /// Pays for an offer in the shop.
    protected Coroutine Buy(TPOffer offer) => StartCoroutine(Shop(offer));

    /// From now on the music and the notices are silent.
    protected Coroutine ListenToEffects() => StartCoroutine(Hush());

    /// Buys a vehicle and puts the hero into it.
    protected Coroutine Board(TPOffer offer) => StartCoroutine(BuyAndBoard(offer));

    IEnumerator Load(bool resuming)
    {
        moveThumb.Lift();
        fireThumb.Lift();
        Time.timeScale = 1;
        TPGameState.resuming = resuming;
        TPInGameMenu.ClearTutorialMode();
        Application.LoadLevel(TPLevels.Stage);
        yield return Frames(3);
    }

    IEnumerator Begin(TPGameMode mode, bool waves)
    {
        TPFrontEndMenu.gameMode = mode;
        yield return StartCoroutine(Load(resuming: false));
        if (!waves)
            Find<TPStageDirector>().StopAllCoroutines();
        yield return Seconds(1);
        yield return Tap(Find<TPGuiEffect>().card);
        yield return Until(() => TPGameState.playerProp.enabled, 2, "the hero lands");
    }

    IEnumerator TapWithMouse(GUITexture button)
    {
        Vector2 point = CentreOf(button);
        TestHost.SetMouseButton(true, point.x, point.y, true);
        yield return Frames(2);
        Check.False(TPGameState.padBActive, "a click on a button fires");
        TestHost.SetMouseButton(true, point.x, point.y, false);
        yield return Frames(2);
    }

    IEnumerator Hush()
    {
        SkipOpeningNotices();
        TPMusicPlayer.SetVolume(0);
        yield return Seconds(1);
        TestHost.Listen();
    }

    IEnumerator RaiseAndBreak(int count)
    {
        for (int i = 0; i < count; i++)
        {
            TPGaugeTriggerA spire = RaiseSpire(new Vector3(200 * i - 400, 0, 400));
            spire.HitPoints = 1;
            yield return Shoot(spire);
        }
        yield return Until(() => TPStageDirector.triggers.ActiveCount == 0, 4, "the spires are down");
    }

    IEnumerator Shop(TPOffer offer)
    {
        TPGameState.dropCount = (int)offer;
        TPHud.SetDigit(TPGameState.dropCount);
        TPHud.ShowMarker();
        yield return Seconds(1);
        yield return Tap(Hud.markerButton.picture);
        yield return Frames(12);
        var shop = (TPPopupWindow)Hud.shop;
        yield return Tap(offer == TPOffer.Turret ? shop.turretButton :
                         offer == TPOffer.Walker ? shop.walkerButton : shop.skimmerButton);
        yield return Until(() => !shop.enabled, 1, "the shop closes");
        Check.Equal(0, TPGameState.dropCount, "cogs left");
        Check.Equal("Cogs0", Hud.digitElement.texture.name, "the cogs on display");
    }

    IEnumerator BuyAndBoard(TPOffer offer)
    {
        yield return Buy(offer);
        yield return Seconds(1.5f);
        TPCounterItem vehicle = TPGameState.counterItemA;
        if (offer == TPOffer.Walker)
            vehicle = TPGameState.counterItemB;
        moveThumb.Push(vehicle.transform.position - Hero.position);
        yield return Until(() => TPGameState.counterEngaged, 2, "the hero boards");
        moveThumb.Lift();
        yield return Seconds(1.5f);
        Check.Equal("VehicleTuneVehicleBeat", Music());
    }
}

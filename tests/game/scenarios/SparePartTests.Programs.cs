using System;
using System.Collections;
using VexilEngine;
using static TPStageDirector;

/// What the game's own scripts offer to a level author but never do by themselves.
public partial class SparePartTests
{
    public IEnumerator EachSpareProgramHasItsEffectInItsTime()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        yield return Takes(0, AnEffectIsSpawnedByItsPath);
        yield return Takes(0, AParkedShellIsGoneWithItsModel);
        yield return Takes(0.15f, ABurstWildBoltIsDestroyed);
        yield return Takes(0.2f, AMiteSkidsSixSteps);
        yield return Takes(0.5f, AHopperFreezesAndWalksOn);
        yield return Takes(2, AWardenWalksHomeForTwoSeconds);
    }

    public IEnumerator AnArmedBulletSpeedsUpAndAnArmedWildBoltSlowsDown()
    {
        yield return QuietGame(TPGameMode.Normal);
        var bullet = TPScene.Find<TPParticleBurst>(TPObjectNames.LeftBullet + 0);
        bullet.transform.position = new Vector3(0, 100, 0);
        bullet.enabled = true;
        TPParticleEffect bolt = BuildWildBolt(0);
        foreach (bool armed in new[] { false, true })
        {
            yield return null;
            Vector3 bulletStart = bullet.transform.position, boltStart = bolt.transform.position;
            yield return null;
            Note($"{Vector3.Distance(bulletStart, bullet.transform.position) / FrameTime:0}");
            Note($"{Vector3.Distance(boltStart, bolt.transform.position) / FrameTime:0}");
            if (armed)
                break;
            StartCoroutine(bullet.Arm());
            StartCoroutine(bolt.Arm());
            yield return Seconds(0.45f);
        }
        CheckNotes($"250 {TPGameState.speedTarget} 330 150");
    }

    public IEnumerator AnyRoamingCreatureCanBeMadeToWanderAndRest()
    {
        yield return QuietGame(TPGameMode.Easy);
        ProtectHero();
        foreach (TPEnemyPool pool in new[] { gulpers, hives })
        {
            var creature = (TPRoamingEnemy)Place(pool, Ahead(500));
            Animation body = creature.gameObject.GetComponentInChildren<Animation>();
            creature.StartCoroutine(creature.WanderLoop());
            yield return Until(() => TestHost.IsPlaying(body, TPClips.Idle), 7.1f, creature.name + " rests");
            Check.True(waited >= 3, "it has walked first");
            Vector3 place = creature.transform.position;
            yield return Until(() => creature.DistanceTo(place) > 0, 3.6f, "it walks on");
            Check.True(waited >= 2.4f, "it has rested");
            creature.Retire();
        }
    }

    public IEnumerator AWispThatIsKnockedBackTumblesAndComesAgain()
    {
        yield return QuietGame(TPGameMode.Easy);
        ProtectHero();
        TPStageObjects.SpawnWanderer(Ahead(150));
        TPWanderer wisp = TPStageObjects.wisps[0];
        yield return Seconds(1.9f);
        Vector3 start = wisp.transform.position;
        TPStageObjects.KnockBackWanderers();
        yield return Frames(2);
        Vector3 heading = wisp.transform.forward;
        yield return Until(() => Vector3.Angle(heading, wisp.transform.forward) > 120, 0.4f, "it tumbles");
        Check.True(wisp.transform.position.y == start.y && wisp.DistanceTo(start) > 10, "it is thrown on the level");
        yield return Until(() => wisp.transform.position.y != start.y, TPGameState.BlastKnockTime, "it flies on");
        Check.True(wisp.enabled, "it has not burst");
    }

    public IEnumerator ASlowPauseCrawlsForAFrameAndThenOpensThePanel()
    {
        yield return QuietGame(TPGameMode.Normal);
        Coroutine pause = StartCoroutine(Hud.SlowPause());
        Check.False(TPGameState.paused, "it is paused at once");
        yield return pause;
        Check.Near(0.001f * FrameTime, Time.deltaTime, 1e-6f, "the crawling frame");
        Check.True(TPGameState.paused && Find<TPOptionsMenu>().enabled, "it is paused");
        yield return null;
        StartCoroutine(Hud.SlowPause());
        yield return Throughout(() => Time.deltaTime == 0, 0.2f, "it stands still after a second call");
    }

    public IEnumerator ABigMessageCanPulseAndATouchDismissesIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        GUITexture message = Hud.bigMessage;
        TPHud.StartEndSequence(TPBigMessage.GameOver, 6, TPBigMessageStyle.Pulse);
        yield return Until(() => message.enabled, 1, "it shows");
        float narrowest = float.MaxValue, widest = 0;
        for (int frame = 0; frame < 15; frame++)
        {
            narrowest = Mathf.Min(narrowest, message.pixelInset.width);
            widest = Mathf.Max(widest, message.pixelInset.width);
            yield return null;
        }
        Check.True(narrowest < message.pixelInset.width && message.pixelInset.width < widest, "it has pulsed");
        yield return Tap(message);
        yield return Until(() => !message.enabled, 0.5f, "it is gone");
    }

    public IEnumerator AJingleLeadsToAPageAndTheLamplighterCanWalkOff()
    {
        yield return MainPage();
        AudioClip clip = TPSoundBank.Clip(TPSound.SpireBlast);
        Find<TPSoundBank>().audio.Stop();
        TestHost.Listen();
        StartCoroutine(Menu.Jingle(clip, "StartTutorial"));
        Transform lamplighter = Find<TPAnimatedActor>().transform;
        Vector3 goal = lamplighter.position + lamplighter.forward * (18 * clip.length);
        Find<TPAnimatedActor>().StartCoroutine(Find<TPAnimatedActor>().WalkForward());
        yield return Seconds(clip.length);
        Check.True(TestHost.HeardPeak() > 0.03f, "the jingle is heard");
        Check.Near(goal, lamplighter.position, 1.5f, "his place");
        yield return Level(TPLevels.Tutorial);
    }

    static TPParticleEffect BuildWildBolt(float heading)
    {
        return Build<TPParticleEffect>(script =>
        {
            script.bodyRenderer = script.gameObject.AddComponent<MeshRenderer>();
            script.burstEmitters = new ParticleEmitter[0];
            script.transform.eulerAngles = new Vector3(0, heading, 0);
        });
    }

    static Func<bool> AnEffectIsSpawnedByItsPath()
    {
        GameObject effect = TPSceneSetup.SpawnEffect("Models/Rocket", Ahead(70), "Made");
        return () => effect.name == "Made" && IsAt(Ahead(70), effect.transform);
    }

    static Func<bool> AParkedShellIsGoneWithItsModel()
    {
        TPSpawnedProp shell = BuildShell();
        shell.enabled = true;
        shell.Park();
        return () => !shell.enabled && shell.transform.childCount == 0 &&
                     IsAt(new Vector3(300, 200, 0), shell.transform);
    }

    static Func<bool> ABurstWildBoltIsDestroyed()
    {
        TPParticleEffect bolt = BuildWildBolt(0);
        bolt.StartCoroutine(bolt.Burst());
        return () => bolt == null;
    }

    static Func<bool> AMiteSkidsSixSteps()
    {
        var mite = (TPSmallEnemy)Place(mites, Ahead(400));
        mite.StartCoroutine(mite.Knockback(Vector3.right));
        return () => IsAt(new Vector3(24, 0, 400), mite.transform);
    }

    static Func<bool> AHopperFreezesAndWalksOn()
    {
        var hopper = (TPRoamingEnemy)Place(hoppers, Ahead(-400));
        hopper.StartCoroutine(hopper.HitPause(0.5f));
        return () => !IsAt(Ahead(-400), hopper.transform);
    }

    static Func<bool> AWardenWalksHomeForTwoSeconds()
    {
        RaiseSpire(Ahead(500));
        TPEnemy warden = wardens[0];
        warden.StopAllCoroutines();
        warden.transform.position = Ahead(200);
        warden.transform.Face(Vector3.forward);
        var returner = warden.GetComponent<TPLookMoverB>();
        returner.StartCoroutine(returner.ReturnAndStop());
        return () => !returner.enabled && warden.DistanceTo(Ahead(200 + 2 * 60)) < 5;
    }
}

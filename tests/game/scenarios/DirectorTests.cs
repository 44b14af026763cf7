using System.Collections;
using System.Collections.Generic;
using VexilEngine;
using static TPStageDirector;

/// The course of a whole game.
public class DirectorTests : StageTest
{
    static readonly TPEnemyPool[] Roamers = System.Array.FindAll(pools, pool => pool.kind.wave != null);

    /// Which spawn points `ClearStage` has found creatures at.
    readonly List<int> sides = new List<int>();

    protected override int FrameLimit => 40000;

    public IEnumerator WavesKeepToTheOpeningScheduleAndPhasesRepeatTheLastTwo()
    {
        yield return FullGame(TPGameMode.Hard);
        float landed = Time.time;
        ProtectHero();
        TPPhase[] phases = Find<TPGameState>().hardPhases;
        phases[1].duration = phases[2].duration = phases[3].duration = 1;

        yield return Until(() => mites.ActiveCount > 0, 6, "mites");
        Check.Near(5.3f, Time.time - landed, 0.3f, "mites");
        Vector3 start = mites[0].transform.position;
        yield return Seconds(1);
        Check.Near(52, (mites[0].transform.position - start).magnitude, 5, "a second's way of a mite");
        yield return Until(() => hives.ActiveCount > 0, 4, "hives");
        Check.Near(8.3f, Time.time - landed, 0.3f, "hives");
        yield return Until(() => triggers.ActiveCount > 0, 12, "a spire");
        Check.Near(19, Time.time - landed, 0.3f, "the first spire");
        Check.True(triggers[0].transform.position.magnitude > 220, "it keeps its distance");
        Check.Equal(2, wardens.ActiveCount, "its wardens");
        int mitesBefore = mites.ActiveCount;
        yield return Until(() => hoppers.ActiveCount > 0, 0.25f, "the hopper that comes with it");
        Check.True(mites.ActiveCount >= mitesBefore + 3, "so do mites");
        var director = Find<TPStageDirector>();
        director.triggerPlaces = new[] { director.triggerPlaces[triggers[0].Place] };
        triggers[0].Place = 0;
        director.gameObject.SendMessage("RaiseSpire");
        Check.Equal(1, triggers.ActiveCount, "spires at one place");
        triggers.DisableAll();
        Hero.position = director.triggerPlaces[0].position + Ahead(200);
        director.gameObject.SendMessage("RaiseSpire");
        Check.Equal(0, triggers.ActiveCount, "spires beside the player");

        foreach (int next in new[] { 1, 2, 3, 2, 3 })
        {
            int current = TPGameState.phase;
            yield return Until(() => TPGameState.phase != current, phases[current].duration + 1, "the next phase");
            Check.Equal(next, TPGameState.phase);
            Check.Equal(phases[next], TPGameState.tuning);
        }
    }

    public IEnumerator NothingComesAndNoPhasePassesWhileTheTitleCardIsUp()
    {
        TPFrontEndMenu.gameMode = TPGameMode.Hard;
        Application.LoadLevel(TPLevels.Stage);
        yield return Frames(2);
        Time.timeScale = FastForward;
        yield return Seconds(TPGameState.tuning.duration + 1);
        Check.Equal(0, mites.ActiveCount, "mites");
        Check.Equal(0, TPGameState.phase, "the phase");
    }

    /// He may board a vehicle just before it lands, and the view goes with it.
    public IEnumerator CreaturesWalkOnTheGroundEvenIfTheyComeWhileHeIsInTheAir()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        target.position += Vector3.up * 9;
        Find<TPStageDirector>().gameObject.SendMessage("StartTrickle", mites);
        yield return Until(() => mites.ActiveCount > 0, 1, "mites come");
        Check.Near(0, mites[0].transform.position.y, 0.1f, "their height");
    }

    public IEnumerator ALongGameWithBreaksLosesNoSlotAndLeaksNoObject()
    {
        yield return FullGame(TPGameMode.Hard);
        int objects = CountObjects();
        var bot = new Bot(moveThumb, fireThumb, Bot.Skill.Practised);
        for (int frame = 1; frame <= 3 * 60 * 30; frame++)
        {
            TPGameState.lives = 3;
            TPGameState.gauge = 100;
            bot.Play();
            yield return null;
            foreach (TPEnemyPool pool in Roamers)
                Check.Equal(CountEnabled(pool), pool.ActiveCount, pool.kind.name);
            if (frame % 2000 == 0)
                yield return SuspendAndResume();
        }
        Check.True(TPGameState.score > 1000, "a busy game");

        // With the waves stopped and the stage cleared, every body must be gone again.
        Find<TPStageDirector>().StopAllCoroutines();
        while (triggers.ActiveCount > 0 || System.Array.Exists(Roamers, pool => pool.ActiveCount > 0))
        {
            TPGameState.lives = 3;
            TPGameState.gauge = 100;
            bot.Play();
            yield return null;
        }
        fireThumb.Lift();
        yield return Seconds(6);
        Check.Equal(objects, CountObjects());
    }

    public IEnumerator ARushComesBetweenTwoLullsAndFillsTheStage()
    {
        yield return FullGame(TPGameMode.Hard);
        float landed = Time.time, lastArrival = landed;
        ProtectHero();
        StopDrawing();
        // The first phase stays, whose longest pause between two mites is 3.3 s.
        Find<TPGameState>().StopAllCoroutines();
        Time.timeScale = 3;
        yield return Until(() =>
        {
            TPGameState.gauge = 100;
            lastArrival = ClearStage() ? Time.time : lastArrival;
            return Time.time - lastArrival > 9;
        }, 60, "a lull");
        Check.Near(25 + 100, lastArrival - landed, 30 + 3.3f, "its beginning");
        Check.True(sides.Count > 5, "groups come from any side");

        yield return Until(() => mites.ActiveCount > 0, 3, "the rush");
        Time.timeScale = 1;
        foreach (TPEnemyPool pool in Roamers)
            yield return Until(() => pool.ActiveCount == pool.kind.CurrentWave.maxActive, 1.1f, pool.kind.name);

        Time.timeScale = 3;
        sides.Clear();
        ClearStage();
        Check.True(sides.Count > 2, "the rush comes from several sides");
        triggers.DisableAll();
        yield return Until(ClearStage, 6, "the waves come back");
        Check.Near(12, waited, 2.7f, "the second lull");
        // No group has a gulper, and its trickle is the last to start again.
        yield return Until(() => gulpers.ActiveCount > 0, 6, "the trickles come back");
        Check.Near(3 * Roamers.Length + 0.3f, waited, 0.8f, "the last of them");
        Check.Equal(1, triggers.ActiveCount, "new spires");
    }

    public IEnumerator ASpireGivesBackTwoThirdsOfWhatItTookAndNothingForTheOneBeforeIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        StopRegeneration();
        RaiseSpire(Ahead(400));
        yield return Frames(10);
        Check.True(triggers[0].warning.enabled, "the screen warns of it");
        yield return Until(() => TPGameState.gauge == 102, 7, "it has drained six points");
        Check.True(triggers[0].icon.enabled, "a marker points to it once it has been announced");
        yield return Until(() => triggers[0].ripple.enabled, 2, "rings go out from the marker");
        triggers[0].HitPoints = 1;
        yield return Shoot(triggers[0]);
        Place(hoppers, Ahead(420));
        yield return Until(() => triggers.ActiveCount == 0, 8, "it is down");
        Check.Equal(0, hoppers.ActiveCount, "hoppers left beside it");
        Check.Equal(106f, TPGameState.gauge);

        yield return BreakSpires(1);
        Check.Equal(106f, TPGameState.gauge, "after one that had no time to drain");
    }

    public IEnumerator AnUntendedBeaconLastsAsLongAsItsDrainAllows()
    {
        yield return FullGame(TPGameMode.Easy);
        ProtectHero();
        StopDrawing();
        Time.timeScale = 3;
        yield return Until(() => { ClearStage(); return !TPGameState.playing; }, 100, "the game ends");
        Check.True(TPGameState.gaugeEmpty);
        Check.True(Find<TPGameState>().gaugeTintMaterials[0].color.r > 0.3f, "the stage has turned red");

        // It holds its own against one spire; the second rises at 55 s. The tolerance is one cycle of the slower side.
        const float Drain = 6 / 11.4f, Recovery = 6 / 15.6f;
        Check.Near(55 + 108 / (2 * Drain - Recovery), waited, 15.6f, "seconds played");
    }

    public IEnumerator ACarelessPlayerRunsOutOfLivesBeforeTheBeaconFails()
    {
        yield return FullGame(TPGameMode.Easy);
        var bot = new Bot(moveThumb, fireThumb, Bot.Skill.Newcomer);
        for (; TPGameState.playing; bot.Play())
            yield return null;
        Check.Equal(0, TPGameState.lives);
        Check.True(TPGameState.itemBCount < 5, "flares, which take all hits but a gulper's, have been spent");
        yield return Until(() => Find<TPCameraMotion>().enabled, 1, "the camera circles");
    }

    public IEnumerator DropsKeepToTheirLimitsAndLaunchersGrowLikelier()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGameState.tuning.mites.dropChance = 1;
        TPGameState.dropCount = TPGameState.tuning.dropLimit - 2;
        for (int mite = 0; mite < 4; mite++)
            yield return Shoot(Place(mites, Ahead(300)));
        Check.Equal(2, TPItemDrops.cogs.InPlay, "cogs left by four mites when there is room for two");

        for (int cog = 0; cog < 10; cog++)
            TPItemDrops.DropItemC(Ahead(300));
        Check.Equal(9, TPItemDrops.cogs.InPlay);

        TPEnemy hive = Place(hives, Ahead(300));
        hive.HitPoints = 1;
        yield return Shoot(hive);
        int misses = TPItemDrops.launchers.InPlay == 0 ? 1 : 0;
        Check.Near(0.18f + 0.025f * misses, TPItemDrops.dropChanceB);
        for (int attempt = 0; attempt < 100 && TPItemDrops.launchers.InPlay < 3; attempt++)
        {
            int before = TPItemDrops.launchers.InPlay;
            TPItemDrops.DropItemB(Ahead(300));
            misses = TPItemDrops.launchers.InPlay == before ? misses + 1 : 0;
            Check.Near(0.18f + 0.025f * misses, TPItemDrops.dropChanceB);
        }
        Check.Equal(3, TPItemDrops.launchers.InPlay);
    }

    public IEnumerator EachTrackPlaysItsOwnSources()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPMusicTrack[] tracks = { TPMusicTrack.Stage, TPMusicTrack.Vehicle, TPMusicTrack.Tutorial,
                                  TPMusicTrack.Vehicle, TPMusicTrack.Stage, TPMusicTrack.Tutorial,
                                  TPMusicTrack.Ending, TPMusicTrack.GameOver,
                                  TPMusicTrack.Stage, TPMusicTrack.GameOver };
        string[] expected = { "1", "3 4", "2", "3 4", "1", "2", "2 5", "5", "1 5", "5" };
        for (int i = 0; i < tracks.Length; i++)
        {
            TPMusicPlayer.Play(tracks[i]);
            yield return null;
            for (int source = 0; source < 6; source++)
            {
                AudioSource music = TPScene.Find<AudioSource>(TPObjectNames.MusicObject + source);
                Check.Equal(source != 5, music.loop, "music goes round, but for that of the end");
                if (music.isPlaying)
                    Note(source);
            }
            CheckNotes(expected[i]);
        }
    }

    public IEnumerator BoltsPassThroughEachOtherAndThroughACharge()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPStageObjects.SpawnLandingMark(Ahead(60));
        transform.position = Ahead(20).AtHeight(3);
        TPStageObjects.FireFrom(transform);
        TPStageObjects.FireFrom(transform);
        yield return Seconds(0.5f);
        new TPObjectRing<TPShot>(TPObjectNames.Bolt, 2).ForEachActive(bolt => Note(bolt.transform.position.z > 120));
        CheckNotes("True True");
        Check.True(TPScene.Find<TPParticleTarget>(TPObjectNames.Charge + 0).enabled, "the charge lies there still");
    }

    /// Takes every roaming creature off the stage, and tells whether there was one.
    bool ClearStage()
    {
        bool found = false;
        foreach (TPEnemyPool pool in Roamers)
        {
            for (int slot = 0; slot < pool.kind.poolSize && pool.ActiveCount > 0; slot++)
            {
                found = true;
                if (!pool[slot].enabled)
                    continue;
                Transform[] points = Find<TPStageDirector>().spawnPoints;
                int side = System.Array.FindIndex(points, point => pool[slot].DistanceTo(point.position) < 120);
                if (!sides.Contains(side))
                    sides.Add(side);
                pool[slot].Retire();
            }
        }
        return found;
    }

    static int CountObjects() => System.Array.FindAll(TestHost.AllGameObjects(), found => found.active).Length;

    static int CountEnabled(TPEnemyPool pool)
    {
        int count = 0;
        for (int slot = 0; slot < pool.kind.poolSize; slot++)
            count += pool[slot].enabled ? 1 : 0;
        return count;
    }
}

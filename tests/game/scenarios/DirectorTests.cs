using System.Collections;
using VexilEngine;
using static TPStageDirector;

/// The course of a whole game.
public class DirectorTests : StageTest
{
    static readonly TPEnemyPool[] Roamers = { mites, gulpers, hives, hoppers };

    protected override int FrameLimit => 40000;

    public IEnumerator WavesKeepToTheOpeningScheduleAndPhasesRepeatTheLastTwo()
    {
        yield return FullGame(TPGameMode.Hard);
        float landed = Time.time;
        TPPlayer.hitLock = true;
        TPPhase[] phases = Find<TPGameState>().hardPhases;
        phases[1].duration = phases[2].duration = phases[3].duration = 1;

        yield return Until(() => mites.ActiveCount > 0, 6, "mites");
        Check.Near(5.3f, Time.time - landed, 0.3f, "mites");
        yield return Until(() => hives.ActiveCount > 0, 4, "hives");
        Check.Near(8.3f, Time.time - landed, 0.3f, "hives");
        yield return Until(() => triggers.ActiveCount > 0, 12, "a spire");
        Check.Near(19, Time.time - landed, 0.3f, "the first spire");
        Check.True(triggers[0].transform.position.magnitude > 220, "it keeps its distance");

        foreach (int next in new[] { 1, 2, 3, 2, 3 })
        {
            int current = TPGameState.phase;
            yield return Until(() => TPGameState.phase != current, phases[current].duration + 1, "the next phase");
            Check.Equal(next, TPGameState.phase);
            Check.Equal(phases[next], TPGameState.tuning);
        }
    }

    public IEnumerator NothingComesWhileTheTitleCardIsUp()
    {
        TPFrontEndMenu.gameMode = TPGameMode.Hard;
        Application.LoadLevel(TPLevels.Stage);
        yield return Seconds(7);
        Check.Equal(0, mites.ActiveCount);
    }

    public IEnumerator ALongGameWithBreaksLosesNoSlotAndLeaksNoObject()
    {
        yield return FullGame(TPGameMode.Hard);
        int objects = CountObjects();
        var bot = new Bot(moveThumb, fireThumb, careful: true);
        for (int frame = 1; frame <= 3 * 60 * 30; frame++)
        {
            TPGameState.lives = 3;
            TPGameState.gauge = 100;
            bot.Play();
            yield return null;
            foreach (TPEnemyPool pool in Roamers)
                Check.Equal(CountEnabled(pool), pool.ActiveCount, pool.kind.tag);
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

    public IEnumerator ACarelessPlayerRunsOutOfLivesInAFewMinutesOnEasy()
    {
        yield return FullGame(TPGameMode.Easy);
        var bot = new Bot(moveThumb, fireThumb, careful: false);
        float start = Time.time;
        for (; TPGameState.playing; bot.Play())
            yield return null;
        Check.Near(240, Time.time - start, 200, "seconds played");
        Check.Equal(0, TPGameState.lives);
        yield return Until(() => Find<TPCameraMotion>().enabled, 1, "the camera circles");
    }

    public IEnumerator DropsKeepToTheirLimitsAndLaunchersGrowLikelier()
    {
        yield return QuietGame(TPGameMode.Normal);
        for (int cog = 0; cog < 10; cog++)
            TPItemDrops.DropItemC(Ahead(300));
        Check.Equal(9, TPItemDrops.bonusItems.InPlay);

        for (int misses = 0, attempt = 0; attempt < 100 && TPItemDrops.launchers.InPlay < 3; attempt++)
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
        TPMusicTrack[] tracks = { TPMusicTrack.Vehicle, TPMusicTrack.Stage, TPMusicTrack.Tutorial, TPMusicTrack.Ending,
                                  TPMusicTrack.GameOver };
        string[] expected = { "3 4", "1", "2", "2 5", "5" };
        for (int i = 0; i < tracks.Length; i++)
        {
            TPMusicPlayer.Play(tracks[i]);
            yield return null;
            for (int source = 0; source < 6; source++)
            {
                if (TPScene.Find<AudioSource>(TPObjectNames.MusicObject + source).isPlaying)
                    Note(source);
            }
            CheckNotes(expected[i]);
        }
    }

    public IEnumerator EachPassUnlocksOneTierOfAFamilyAndTheTiersAreKept()
    {
        PlayerPrefs.SetInt(TPSaveKeys.LifetimeTotal(TPDefeatGroup.Mites), 5000000);
        Parlane.ResultHandler noteCommand = success => Note(PlayerPrefs.GetString("PLCommand") + ":" + success);
        Parlane.OnAchievementSubmitted += noteCommand;
        yield return QuietGame(TPGameMode.Normal);
        foreach (int id in new[] { 582292, 582302, 582312 })
        {
            yield return Seconds(10);
            CheckNotes($"UnlockAchievement|{id}:True");
        }
        yield return Seconds(10);
        CheckNotes("");
        Parlane.OnAchievementSubmitted -= noteCommand;

        // A tier that is earned offline waits.
        TestHost.GoOffline();
        for (int spire = 0; spire < 100; spire++)
            TPDefeatRecords.Count(TPDefeatGroup.Spires);
        yield return Seconds(10);

        TPGameState.SaveSuspendedGame();
        Check.Equal(3, PlayerPrefs.GetInt(TPSaveKeys.AchievementTier(1)));
        Check.Equal(0, PlayerPrefs.GetInt(TPSaveKeys.AchievementTier(5)));
    }

    /// The stage leaves the last two groups to its layers, so they are filled here.
    public IEnumerator TheCollisionSetupPairsEveryGroupOnce()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPCollisionSetup setup = Find<TPCollisionSetup>();
        setup.crowd = CollidersOf(mites, 8);
        setup.bystanders = CollidersOf(hives, 4);
        var copy = ((GameObject)Instantiate(setup.gameObject)).GetComponent<TPCollisionSetup>();
        yield return Frames(2);
        Check.Equal(3744, copy.IgnoredPairs);
    }

    static Collider[] CollidersOf(TPEnemyPool pool, int count)
    {
        var colliders = new Collider[count];
        for (int slot = 0; slot < count; slot++)
            colliders[slot] = pool[slot].GetComponent<Collider>();
        return colliders;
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

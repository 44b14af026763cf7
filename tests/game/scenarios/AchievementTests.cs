using System;
using System.Collections;
using VexilEngine;
using static TPAchievement;
using static TPStageDirector;

/// The social service keeps what it is awarded, so within a test each near miss comes before the deed.
public class AchievementTests : StageTest
{
    static readonly Action Nothing = () => { };
    static readonly Action DimTheBeacon = () =>
    {
        TPPlayer.ChangeGauge(-57);
        TPPlayer.ChangeGauge(57);
    };

    public IEnumerator AFinishedGameEarnsWhatItsScoreAndItsCourseDeserve()
    {
        yield return Finish(TPGameMode.Easy, 5999, Nothing);
        yield return Finish(TPGameMode.Easy, 10000, DimTheBeacon);
        yield return Finish(TPGameMode.Hard, 10000, DimTheBeacon + (() => Place(mites, Ahead(5))));
        yield return Finish(TPGameMode.Normal, 6000, DimTheBeacon + (() => TPScoreReporter.shotCount = 801));

        yield return Finish(TPGameMode.Easy, 6000, () => TPPlayer.ChangeGauge(-56), SteadyFlame);
        yield return Finish(TPGameMode.Hard, 10000, Nothing, SteadyFlame, Untouched);
        yield return Finish(TPGameMode.Normal, 6000, () => TPScoreReporter.shotCount = 800,
                            SteadyFlame, Untouched, Marksman);
    }

    public IEnumerator RidesAndSpiresEarnTheirAwardsAsTheyHappen()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.itemSlotB);
        Check.False(TPScoreReporter.itemFreeRun, "a game with a flare counts as one without");
        TPScoreReporter.itemFreeRun = true;

        TPCounterItem skimmer = TPGameState.counterItemA, walker = TPGameState.counterItemB;
        for (int ride = 1; ride <= 5; ride++)
        {
            CheckAwards();
            skimmer.Withdraw();
            yield return StartCoroutine(Mount(skimmer));
        }
        CheckAwards(Joyrider);
        Check.False(TPScoreReporter.itemFreeRun, "a game with vehicles counts as one without");

        Time.timeScale = FastForward;
        yield return Seconds(89);
        CheckAwards(Joyrider);
        yield return Seconds(1.5f);
        CheckAwards(Joyrider, LongRide);
        Time.timeScale = 1;
        skimmer.Withdraw();

        foreach (bool recharging in new[] { false, true })
        {
            CheckAwards(Joyrider, LongRide);
            yield return StartCoroutine(Mount(walker));
            TPGameState.counterB = 40;
            TPGameState.beamCharge = recharging ? 0 : 50;
            yield return Seconds(0.2f);
            TPGaugeTriggerA spire = RaiseSpire(target.position);
            yield return Until(() => TPGameState.counterB == 0, 1, "the spire wrecks the walker");
            Check.Equal(10, spire.HitPoints, "what the walker leaves of the spire");
            spire.enabled = false;
            spire.transform.position = Vector3.up * 400;
            walker.Withdraw();
        }
        CheckAwards(Joyrider, LongRide, LastStand);

        ProtectHero();
        // The first one comes too early to be one of the four.
        foreach (int spires in new[] { 1, 2 })
        {
            yield return BreakSpires(spires);
            Time.timeScale = FastForward;
            yield return Seconds(40);
            Time.timeScale = 1;
        }
        yield return BreakSpires(1);
        CheckAwards(Joyrider, LongRide, LastStand);
        yield return BreakSpires(1);
        CheckAwards(Joyrider, LongRide, LastStand, Demolition);
        GUIText announcement = Find<TPScoreReporter>().resultText;
        Check.Equal("Demolition!", announcement.text);
        Photograph("demolition");
        yield return Until(() => announcement.text == "", 4, "the announcement goes");
    }

    public IEnumerator ARideThatGoesOnAfterABreakCanStillBecomeALongOne()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return StartCoroutine(Mount(TPGameState.counterItemA));
        yield return SuspendAndResume();
        yield return Until(() => !TPGameState.paused, 3, "the countdown ends");
        Find<TPStageDirector>().StopAllCoroutines();
        Time.timeScale = FastForward;
        yield return Seconds(91);
        Time.timeScale = 1;
        CheckAwards(LongRide);
    }

    public IEnumerator EachPassUnlocksOneTierOfAFamilyAndTheTiersAreKept()
    {
        PlayerPrefs.SetInt(TPSaveKeys.LifetimeTotal(TPDefeatGroup.Mites), 5000000);
        // One short of the first tier, and of the second.
        PlayerPrefs.SetInt(TPSaveKeys.LifetimeTotal(TPDefeatGroup.Hives), 299);
        PlayerPrefs.SetInt(TPSaveKeys.LifetimeTotal(TPDefeatGroup.Gulpers), 999);
        PlayerPrefs.SetInt(TPSaveKeys.AchievementTier(2), 1);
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

    static void CheckAwards(params TPAchievement[] awards)
    {
        Check.Equal(string.Join(" ", Array.ConvertAll(awards, award => award.ToString("D"))),
                    TestHost.UnlockedAchievements(), "the awards");
    }

    Coroutine Finish(TPGameMode mode, int score, Action deed, params TPAchievement[] awardsSoFar)
    {
        return StartCoroutine(PlayAndFinish(mode, score, deed, awardsSoFar));
    }

    IEnumerator PlayAndFinish(TPGameMode mode, int score, Action deed, TPAchievement[] awardsSoFar)
    {
        yield return QuietGame(mode);
        deed();
        yield return Frames(3);
        yield return SuspendAndResume();
        TPGameState.score = score;
        TPPlayer.instance.EndGameByGauge();
        yield return Frames(2);
        CheckAwards(awardsSoFar);
    }

    IEnumerator Mount(TPCounterItem vehicle)
    {
        vehicle.Deliver();
        yield return Seconds(1.1f);
        Hero.position = vehicle.transform.position.OnGround();
        yield return Until(() => TPGameState.counterEngaged, 1, "the hero boards");
    }
}

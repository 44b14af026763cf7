using System.Collections;
using VexilEngine;
using static TPStageDirector;

public class CreatureTests : StageTest
{
    public IEnumerator OnEasyEachKindFallsToItsHitPoints() => DefeatEachKind(TPGameMode.Easy, 1, 5, 6, 5, 4, 25);
    public IEnumerator OnNormalEachKindFallsToItsHitPoints() => DefeatEachKind(TPGameMode.Normal, 1, 7, 9, 6, 4, 30);
    public IEnumerator OnHardEachKindFallsToItsHitPoints() => DefeatEachKind(TPGameMode.Hard, 2, 8, 10, 7, 6, 40);

    public IEnumerator AHopperLeapsOverTheHeroWhoShotIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPPlayer.hitLock = true;
        Transform hopper = Place(hoppers, Ahead(110)).transform;
        yield return Frames(2);
        yield return Shoot(hopper);
        float distance = hopper.position.magnitude + 30;

        yield return Until(() => hopper.position.y > 0, 1, "it takes off");
        float peak = 0;
        yield return Until(() => (peak = Mathf.Max(peak, hopper.position.y)) > 0 && hopper.position.y <= 0, 2,
                           "it lands");
        Check.Near(0.4f + distance / 200, waited, 3 * FrameTime, "time in the air");
        Check.Near(0.75f * (30 + distance / 5), peak, 1, "peak");
        Check.Near(Ahead(-30), hopper.position, 3, "landing place");
    }

    public IEnumerator AGulperGrowsOnMitesAndChargesTheFasterForIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPPlayer.hitLock = true;
        var gulper = (TPEnemy2)Place(gulpers, Ahead(110));
        Place(mites, Ahead(105));
        yield return Seconds(1.2f);
        Check.Equal(1, gulper.Size, "size");
        Check.Equal(8, gulper.HitPoints, "hit points");
        Check.Equal(0, mites.ActiveCount, "mites");

        gulper.Grow(10);
        yield return Shoot(gulper);
        Check.Equal(10, gulper.Size, "size after the hit");
        Vector3 start = gulper.transform.position;
        yield return Until(() => !IsCharging(gulper), 2, "the charge ends");
        Check.Near(0.3f + 0.9f, waited, 4 * FrameTime, "wind-up and dash");
        Check.Near(150, Vector3.Distance(start, gulper.transform.position), 4, "dash");
    }

    public IEnumerator HitsBreakAChargeWithoutCostingHitPoints()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPPlayer.hitLock = true;
        var gulper = (TPEnemy2)Place(gulpers, Ahead(110));
        gulper.Grow(3);
        yield return Frames(2);
        yield return Shoot(gulper);

        for (int hit = 1; hit < 11; hit++)
            Shoot(gulper);
        yield return Shoot(gulper);
        Check.True(IsCharging(gulper), "the charge after 11 hits at size 2");
        yield return Shoot(gulper);
        Check.False(IsCharging(gulper), "the charge after 12");
        Check.Equal(9, gulper.HitPoints);
    }

    public IEnumerator ACreatureThatMissesTheHeroComesBackForHim()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPEnemy hopper = Place(hoppers, Ahead(-300));
        yield return Frames(2);
        Hero.position = new Vector3(450, 0, -300);
        yield return Until(() => TPGameState.lives == 2, 30, "it reaches him");
        Check.True(hopper.enabled);
    }

    public IEnumerator ASpireDrainsInBurstsAndGivesTwoThirdsBack()
    {
        yield return QuietGame(TPGameMode.Easy);
        TPPlayer.instance.StopCoroutine("Regenerate");
        TPGaugeTriggerA spire = RaiseSpire(Ahead(400));
        yield return Until(() => TPGameState.gauge == 107, 4, "the first burst");
        yield return Until(() => TPGameState.gauge == 101, 13, "the second burst");
        Check.Near(11.4f, waited, 8 * FrameTime, "the cycle");

        yield return Until(() => TPGameState.gauge == 99, 1, "nine points are gone");
        spire.HitPoints = 1;
        yield return Shoot(spire);
        yield return Until(() => !spire.enabled, 5, "the spire is down");
        Check.Equal(105f, TPGameState.gauge);
        Check.Equal(1, TPItemDrops.bonusItems.InPlay, "cogs dropped");
        Check.Equal(0, wardens.ActiveCount, "wardens");
        Check.Equal(80, TPGameState.score, "the score, without its warden");
    }

    static bool IsCharging(TPEnemy gulper) => TPEnemy2.IsCharging(gulper.GetComponent<Collider>());

    /// The hit points are those of a mite, a gulper, a hive, a hopper, a warden and a spire.
    IEnumerator DefeatEachKind(TPGameMode mode, params int[] hitPoints)
    {
        yield return QuietGame(mode);
        TPPlayer.hitLock = true;
        TPEnemyPool[] pools = { mites, gulpers, hives, hoppers };
        int[] points = { 5, 40, 15, 20 };
        for (int i = 0; i < pools.Length; i++)
            yield return StartCoroutine(ShootDown(Place(pools[i], Ahead(100)), hitPoints[i], points[i]));

        int score = TPGameState.score;
        TPGaugeTriggerA spire = RaiseSpire(Ahead(100));
        Check.Equal(hitPoints[5], spire.HitPoints, "a spire");
        TPEnemy warden = wardens[0];
        warden.transform.position = new Vector3(-90, 0, 0);
        yield return Shoot(warden);
        Check.Equal(hitPoints[4], warden.HitPoints, "a warden after a bolt");
        foreach (TPColliderActor rocket in TPPlayer.instance.stageEffect.projectiles)
        {
            if (warden.HitPoints <= 0)
                break;
            rocket.transform.position = warden.transform.position.AtHeight(10);
            rocket.enabled = true;
            yield return Frames(6);
        }
        yield return Until(() => TPGameState.score == score + 35, 3, "the warden is scored");

        for (int left = spire.HitPoints; left > 0; left--)
        {
            Check.Equal(left, spire.HitPoints, "the spire");
            yield return Shoot(spire);
        }
        Check.Equal(score + 35 + 80, TPGameState.score);
    }

    IEnumerator ShootDown(TPEnemy enemy, int hitPoints, int points)
    {
        int score = TPGameState.score;
        int parts = enemy.transform.childCount;
        for (int left = hitPoints; left > 0; left--)
        {
            yield return Until(() => !IsCharging(enemy) && enemy.transform.position.y == 0, 3, "it can be hurt");
            enemy.transform.position = Ahead(100);
            yield return Frames(2);
            Check.Equal(left, enemy.HitPoints, enemy.name);
            yield return Shoot(enemy);
            yield return Seconds(0.2f);
        }
        yield return Until(() => !enemy.enabled, 3, enemy.name + " is gone");
        Check.Equal(score + points, TPGameState.score, enemy.name + ": score");

        enemy.enabled = true;
        yield return null;
        Check.Equal(hitPoints, enemy.HitPoints, enemy.name + " in its next life");
        Check.Equal(parts, enemy.transform.childCount, enemy.name + ": parts");
        enemy.enabled = false;
    }
}

using System;
using System.Collections;
using VexilEngine;
using static TPStageDirector;

public class CreatureTests : StageTest
{
    public IEnumerator OnEasyEachKindFallsToItsHitPoints() => DefeatEachKind(TPGameMode.Easy, 1, 5, 6, 5, 4, 25);
    public IEnumerator OnNormalEachKindFallsToItsHitPoints() => DefeatEachKind(TPGameMode.Normal, 1, 7, 9, 6, 4, 30);
    public IEnumerator OnHardEachKindFallsToItsHitPoints() => DefeatEachKind(TPGameMode.Hard, 2, 8, 10, 7, 6, 40);

    public IEnumerator ShotsFindAMiteAtAnyDistanceOnASlowMachine()
    {
        yield return QuietGame(TPGameMode.Normal);
        Time.timeScale = 3;
        yield return StartCoroutine(ShootMites("bullets", 60, 140));
        TPHud.ShowWeapon(TPWeapon.Lob);
        yield return StartCoroutine(ShootMites("lobs", 40, 80));
        Time.timeScale = 2;
        TPPlayer.instance.stageEffect.PickUp(TPStageEffect.MostAmmo);
        yield return StartCoroutine(ShootMites("rockets", 40, 140));
    }

    public IEnumerator AHopperLeapsOverTheHeroWhoShotIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        Transform hopper = Place(hoppers, Ahead(110)).transform;
        yield return Frames(2);
        yield return Shoot(hopper);
        // It takes aim only as it leaps.
        Hero.position = Vector3.left * 40;
        Vector3 way = Hero.position - hopper.position;
        float distance = way.magnitude + 30;

        yield return Until(() => hopper.position.y > 0, 1, "it takes off");
        Check.Near(0.7f, waited, 4 * FrameTime, "the time to get out of its way");
        float peak = 0;
        yield return Until(() => (peak = Mathf.Max(peak, hopper.position.y)) > 0 && hopper.position.y <= 0, 2,
                           "it lands");
        Check.Near(0.4f + distance / 200, waited, 3 * FrameTime, "time in the air");
        Check.Near(0.75f * (30 + distance / 5), peak, 1, "peak");
        Check.Near(Hero.position + way.normalized * 30, hopper.position, 3, "landing place");
        yield return Seconds(0.5f);
        Check.False(hopper.GetComponent<TPEnemy4>().landEmitter.emit, "it goes on raising dust");
    }

    public IEnumerator AHopperThatTheDomeTakesOutOfTheAirComesDownEvenIfItIsThrownAside()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        Transform hopper = Place(hoppers, Ahead(110)).transform;
        yield return Frames(2);
        yield return Shoot(hopper);
        yield return Until(() => hopper.position.y > 0, 1, "it takes off");
        TPStageObjects.ShowStageProp();
        yield return Until(() => TPStageProp.sheltering, 1, "the dome stands");
        yield return Frames(3);
        Check.True(hopper.position.y > 10, "it is in the air");

        SphereCollider blast = ((TPPopupWindow)Hud.shop).blastSphere;
        blast.transform.position = Hero.position;
        blast.radius = 150;
        yield return Seconds(3);
        Check.Near(0, hopper.position.y, 0.1f, "height");
        Vector3 place = hopper.position;
        yield return Seconds(1);
        Check.Near(20, Vector3.Distance(place, hopper.position), 2, "a second's way near the dome");
        yield return Until(() => !TPStageProp.sheltering, 10, "the dome falls");
        yield return Seconds(1);
        place = hopper.position;
        yield return Frames(3);
        Check.Near(5.6f, Vector3.Distance(place, hopper.position), 0.3f, "the way of a tenth of a second after it");
    }

    public IEnumerator AGulperGrowsOnMitesAndChargesTheFasterForIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        var gulper = (TPEnemy2)Place(gulpers, Ahead(110));
        Place(mites, Ahead(105));
        yield return Seconds(1.2f);
        Check.Equal(1, gulper.Size, "size");
        Check.Equal(8, gulper.HitPoints, "hit points");
        Check.Equal(0, mites.ActiveCount, "mites");

        gulper.Grow(10);
        Place(mites, gulper.transform.position);
        yield return Seconds(0.3f);
        Check.Equal(11, gulper.Size, "a large one's size after a meal");
        yield return Shoot(gulper);
        Check.Equal(10, gulper.Size, "size after the hit");
        Vector3 start = gulper.transform.position;
        yield return Until(() => !IsCharging(gulper), 2, "the charge ends");
        Check.Near(0.3f + 0.9f, waited, 4 * FrameTime, "wind-up and dash");
        Check.Near(150, Vector3.Distance(start, gulper.transform.position), 4, "dash");
        Check.False(gulper.chargeEmitter.emit, "its glow outlasts the charge");
    }

    public IEnumerator HivesInSightSendOutOneWispAfterAnother()
    {
        yield return QuietGame(TPGameMode.Hard);
        ProtectHero();
        var hive = (TPEnemy3)Place(hives, Ahead(110));
        TPEnemy other = Place(hives, Ahead(110));
        yield return Until(() =>
        {
            hive.transform.position = other.transform.position = Ahead(110);
            return TPStageObjects.wisps.ActiveCount == 6;
        }, 12, "three of each are in the air");
        yield return Until(() => !hive.releaseEmitter.emit, 1, "the hive's glow ends with the last");

        hive.Retire();
        other.Retire();
        yield return Until(() => TPStageObjects.wisps.ActiveCount == 0, 6, "they burst");
        TPStageObjects.SpawnWanderer(Ahead(580));
        yield return Until(() => TPStageObjects.wisps.ActiveCount == 0, 6, "one that finds nobody bursts, too");
        Check.Near(5, waited, 0.2f, "its life");
    }

    public IEnumerator HitsBreakAChargeWithoutCostingHitPoints()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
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

        for (int hit = 0; hit < 2; hit++)
            yield return Shoot(gulper);
        Check.True(IsCharging(gulper), "its next charge, after a hit");
    }

    public IEnumerator ACreatureThatMissesTheHeroComesBackForHim()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPEnemy hopper = Place(hoppers, Ahead(60));
        yield return Frames(2);
        hopper.transform.Face(Vector3.right);
        yield return Seconds(0.7f);
        Vector3 wayToHero = Hero.position - hopper.transform.position;
        Check.True(Vector3.Angle(hopper.transform.forward, wayToHero) < 30, "in sight it steers for him");
        Hero.position = new Vector3(450, 0, -300);
        ExpectLog("The hero is hit by Hopper0");
        yield return Until(() => TPGameState.lives == 2, 30, "it reaches him");
        Check.True(hopper.enabled);
    }

    public IEnumerator ASpireDrainsInBurstsAndGivesTwoThirdsBack()
    {
        yield return QuietGame(TPGameMode.Easy);
        StopRegeneration();
        TPGaugeTriggerA spire = RaiseSpire(Ahead(400));
        yield return Until(() => TPGameState.gauge == 107, 4, "the first burst");
        yield return Until(() => TPGameState.gauge == 101, 13, "the second burst");
        Check.Near(11.4f, waited, 8 * FrameTime, "the cycle");

        yield return Until(() => TPGameState.gauge == 99, 1, "nine points are gone");
        spire.HitPoints = 1;
        yield return Shoot(spire);
        yield return Until(() => !spire.enabled, 5, "the spire is down");
        Check.Equal(105f, TPGameState.gauge);
        Check.Equal(1, TPItemDrops.cogs.InPlay, "cogs dropped");
        Check.Equal(0, wardens.ActiveCount, "wardens");
        Check.Equal(80, TPGameState.score, "the score, without its warden");
        Check.Equal(31f, TPCameraZoom.viewCamera.fieldOfView, "the view has come to rest");

        spire = RaiseSpire(Ahead(-40));
        yield return Seconds(1);
        Check.Equal(Vector3.one, spire.body.localScale, "the next one stands up again");
        Renderer look = spire.gameObject.GetComponentInChildren<TPGuiAnimator>().renderer;
        Check.Near(0.2f, look.material.color.a, 0.01f, "it lets him be seen behind it");
    }

    public IEnumerator AWardenShotJustBeforeItsSpireStillGivesItsPoints()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        TPGaugeTriggerA spire = RaiseSpire(Ahead(300));
        TPEnemy warden = wardens[0];
        warden.transform.position = Ahead(200);
        yield return StartCoroutine(FellWithRockets(warden));
        spire.HitPoints = 1;
        yield return Shoot(spire);
        Check.Equal(80, TPGameState.score, "the score as both fall");
        yield return Until(() => !warden.enabled, 2.5f, "the warden is gone");
        Check.Equal(80 + 35, TPGameState.score, "the score");
    }

    public IEnumerator EachLowGaugeNoticeComesOnceUntilTheGaugeRecovers()
    {
        yield return QuietGame(TPGameMode.Easy);
        SkipOpeningNotices();
        StopRegeneration();
        Time.timeScale = FastForward;
        RaiseSpire(Ahead(400));
        foreach (int gauge in new[] { 61, 60, 60, 31, 18, 80, 60 })
        {
            TPGameState.gauge = gauge;
            TPGameState.CheckGaugeWarnings();
            yield return Until(() => TPGameState.gauge == gauge - 6, 2, "a burst");
            yield return Seconds(1);
            Note(TPHud.NoticeShowing ? (object)(TPNotice)TPHud.noticeKind : "none");
        }
        CheckNotes("none GaugeHalf none GaugeLow GaugeCritical none GaugeHalf");
        Check.True(Find<TPGameState>().gaugeTintMaterials[0].color.r > 0.1f, "the ground reddens as well");

        yield return QuietGame(TPGameMode.Easy);
        Check.True(Array.TrueForAll(TPGameState.gaugeNotices, isDue => isDue), "the next game gives every notice again");
    }

    public IEnumerator ALowGaugeNoticeWaitsForTheNextBurstIfAnotherNoticeShows()
    {
        yield return QuietGame(TPGameMode.Easy);
        SkipOpeningNotices();
        StopRegeneration();
        Time.timeScale = FastForward;
        RaiseSpire(Ahead(400));
        TPGameState.gauge = 60;
        TPHud.StartNotice(TPNotice.TurretLeaving, 8);
        foreach (TPNotice notice in new[] { TPNotice.TurretLeaving, TPNotice.GaugeHalf })
        {
            float gauge = TPGameState.gauge - 6;
            yield return Until(() => TPGameState.gauge == gauge, 2, "a burst");
            yield return Seconds(1);
            Check.Equal(notice, (TPNotice)TPHud.noticeKind);
        }
    }

    public IEnumerator AWardenChasesNearItsPostGoesBackAndReelsFromEveryEighthBullet()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        RaiseSpire(Ahead(300));
        var warden = (TPEnemy5)wardens[0];
        Hero.position = Ahead(95);
        yield return Throughout(() => warden.DistanceTo(Ahead(300)) == 0, 0.5f, "it keeps its post");
        Hero.position = Ahead(105);
        yield return Until(() => warden.DistanceTo(Hero.position) < 20, 4.5f, "it reaches him");

        Hero.position = Vector3.zero;
        for (int bullet = 1; bullet <= 8; bullet++)
        {
            Check.True(warden.ready, "it walks on before bullet " + bullet);
            yield return Shoot(warden);
        }
        Check.False(warden.ready, "it walks on after the eighth");
        Check.Equal(4, warden.HitPoints);
        yield return Until(() => warden.ready, 2, "it has reeled");
        yield return Shoot(warden);
        Check.True(warden.ready, "it shrugs off the ninth");
        Vector3 course = TPScene.Find<Transform>(TPObjectNames.Bolt + 8).forward;
        Check.True((course - Vector3.forward).magnitude > 0.01f, "which glances off");
        yield return Until(() => warden.DistanceTo(Ahead(300)) < 30, 7, "it is back");
        yield return Frames(4);
        Vector3 place = warden.transform.position;
        yield return Throughout(() => warden.DistanceTo(place) == 0, 0.5f, "it stands again");
    }

    public IEnumerator AChargingGulperThrowsTheHeroByItsSizeAndNoFlareSavesHim()
    {
        yield return QuietGame(TPGameMode.Easy);
        var gulper = (TPEnemy2)Place(gulpers, Ahead(110));
        gulper.Grow(3);
        yield return Frames(2);
        yield return Shoot(gulper);
        yield return Until(() => TPGameState.lives == 2, 2, "it runs him down");
        gulper.Retire();
        yield return Seconds(1.6f);
        Check.Near(Ahead(-3 * 27), Hero.position, 3 * 2 + 0.5f, "where a gulper of size 2 throws him");
        Check.Equal(5, TPGameState.itemBCount, "flares");

        yield return Until(() => !TPPlayer.hitLock, 2, "the protection ends");
        Vector3 place = Hero.position;
        TPGameState.lives = 1;
        Place(gulpers, place + Ahead(20));
        yield return Until(() => !TPGameState.playing, 1, "a walking one takes his last life");
        yield return Seconds(0.4f);
        Check.Near(place, Hero.position.OnGround(), 0.01f, "where he falls");
        Check.True(TestHost.IsPlaying(TPPlayer.instance.heroAnimation, TPClips.Defeat), "he falls");
    }

    public IEnumerator TheShopsBlastThrowsEachKindBackByItsOwnDistance()
    {
        yield return QuietGame(TPGameMode.Normal);
        ProtectHero();
        RaiseSpire(Ahead(150));
        SphereCollider blast = ((TPPopupWindow)Hud.shop).blastSphere;
        blast.radius = 1;
        foreach (TPEnemyPool pool in new[] { wardens, mites, hives, hoppers })
        {
            TPEnemy creature = pool == wardens ? wardens[0] : Place(pool, Ahead(-100));
            yield return Seconds(pool == wardens ? 1.5f : 0.2f);
            Vector3 start = creature.transform.position, back = -creature.transform.forward;
            float farthest = 0;
            blast.transform.position = start.AtHeight(6);
            for (int frame = 0; frame < 20; frame++)
            {
                yield return null;
                if (frame == 2)
                    blast.transform.position = Vector3.down * 500;
                farthest = Mathf.Max(farthest, Vector3.Dot(creature.transform.position - start, back));
            }
            Check.Near(creature.Kind.recoilDistance, farthest, 6, creature.name);
            creature.Retire();
        }
        yield return Buy(TPOffer.Skimmer);
        Check.Equal(150f, blast.radius, "the blast as a vehicle comes down");
        Check.Near(Hero.position, blast.transform.position, 1);
    }

    public IEnumerator AHopperBacksOutOfTheBeamAndLeapsAndASpireBurnsOnlyWhileItIsTouched()
    {
        yield return QuietGame(TPGameMode.Hard);
        yield return Board(TPOffer.Walker);
        foreach (Vector3 side in new[] { -Vector3.forward, Vector3.forward, Vector3.left })
        {
            TPEnemy hopper = Place(hoppers, target.position + side * 70);
            fireThumb.Push(side);
            yield return Until(() => hopper.burnEmitters[0].emit, 1, "the hopper burns");
            float distance = hopper.DistanceTo(target.position);
            yield return Frames(3);
            Check.True(hopper.DistanceTo(target.position) > distance + 5, "it backs away along " + side);
            fireThumb.Lift();
            yield return Until(() => hopper.transform.position.y > 5, 1.5f, "it leaps");
            hopper.Retire();
        }

        TPGaugeTriggerA spire = RaiseSpire(target.position + Ahead(80));
        wardens[0].Retire();
        fireThumb.Push(Vector3.forward);
        yield return Until(() => spire.HitPoints <= 40 - 3 * TPGameState.FireDamage, 2, "the spire burns");
        fireThumb.Lift();
        yield return Until(() => !spire.burnEmitters[0].emit, 0.5f, "the fire goes out");
        int left = spire.HitPoints;
        yield return Throughout(() => spire.HitPoints == left, 1, "it takes no more");
    }

    public IEnumerator AGulperBurnsOnWhenTheBeamBreaksItsCharge()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        var gulper = (TPEnemy2)Place(gulpers, target.position + Ahead(100));
        gulper.Grow(5);
        fireThumb.Push(Vector3.forward);
        yield return Until(() => gulper.HitPoints <= 7, 2, "it burns");
        fireThumb.Lift();
        yield return Until(() => !gulper.burnEmitters[0].emit, 0.5f, "the fire goes out");
        Check.True(IsCharging(gulper), "it charges");

        fireThumb.Push(Vector3.forward);
        yield return Until(() => !IsCharging(gulper), 0.5f, "the beam breaks the charge");
        yield return Until(() => gulper.HitPoints <= 0, 1.5f, "it burns down");
    }

    public IEnumerator AChargeStopsAGulperForHalfASecond()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPStageObjects.SpawnMarker();
        yield return Seconds(0.3f);
        TPEnemy gulper = Place(gulpers, TPScene.Find<Transform>(TPObjectNames.Charge + 0).position);
        yield return Until(() => gulper.HitPoints == 6, 0.2f, "it treads on the charge");
        Vector3 place = gulper.transform.position;
        yield return Until(() => gulper.DistanceTo(place) > 0, 1, "it walks on");
        Check.Near(0.5f, waited, 3 * FrameTime, "the halt");
        Check.False(IsCharging(gulper), "it charges");
    }

    public IEnumerator AnEdgeMarkerFollowsItsOptionWhileItShowsAndEndsWithTheGame()
    {
        yield return QuietGame(TPGameMode.Normal);
        GUITexture marker = ((TPRoamingEnemy)Place(hives, Vector3.left * 550)).edgeMarker;
        GUITexture itemMarker = ((TPBlinkEffectC)TPItemDrops.cogs.Drop(Ahead(-400)).visual).marker;
        foreach (TPOption option in new[] { TPOption.On, TPOption.Off, TPOption.On })
        {
            TPGameState.markerMode = TPGameState.showMarkers = option;
            yield return Frames(3);
            Check.Equal(option == TPOption.On, marker.enabled, "the marker shows");
            Check.Equal(option == TPOption.On, itemMarker.enabled, "the item's marker shows");
        }
        Check.True(marker.pixelInset.x < Screen.width / 4, "it is at the creature's side");
        Hero.position = Ahead(-280);
        yield return Until(() => !itemMarker.enabled, 1.5f, "an item nearby needs no marker");
        TPPlayer.instance.EndGameByGauge();
        yield return Frames(3);
        Check.False(marker.enabled, "the marker outlives the game");
    }

    public IEnumerator AWardenStopsWhereItIsWhenTheGameEnds()
    {
        yield return QuietGame(TPGameMode.Normal);
        RaiseSpire(Ahead(300));
        TPEnemy warden = wardens[0];
        TPPlayer.instance.EndGameByGauge();
        yield return Until(() => !warden.enabled, 1, "all creatures stop");
        Vector3 place = warden.transform.position;
        yield return Seconds(2.5f);
        Check.Equal(place, warden.transform.position, "it has fallen with its spire");
    }

    static bool IsCharging(TPEnemy gulper) => TPEnemy2.IsCharging(gulper.GetComponent<Collider>());

    IEnumerator ShootMites(string shots, int nearest, int farthest)
    {
        fireThumb.Push(Vector3.forward);
        for (int distance = nearest; distance <= farthest; distance += 10)
        {
            TPEnemy mite = Place(mites, Ahead(distance));
            for (float end = Time.time + 2; mite.HitPoints > 0 && Time.time < end;)
            {
                mite.transform.position = Ahead(distance);
                yield return null;
            }
            Check.Equal(0, mite.HitPoints, $"hit points of a mite {distance} units away, shot at with {shots}");
            mite.Retire();
        }
    }

    /// The hit points are those of a mite, a gulper, a hive, a hopper, a warden and a spire.
    IEnumerator DefeatEachKind(TPGameMode mode, params int[] hitPoints)
    {
        yield return QuietGame(mode);
        SkipOpeningNotices();
        ProtectHero();
        TPMusicPlayer.SetVolume(0);
        TPEnemyPool[] pools = { mites, gulpers, hives, hoppers };
        int[] points = { 5, 40, 15, 20 };
        for (int i = 0; i < pools.Length; i++)
            yield return StartCoroutine(ShootDown(Place(pools[i], Ahead(100)), hitPoints[i], points[i]));

        int score = TPGameState.score;
        Check.Equal(score.ToString(), Hud.scoreText.text, "the score on display");
        TPGaugeTriggerA spire = RaiseSpire(Ahead(100));
        Check.Equal(hitPoints[5], spire.HitPoints, "a spire");
        TPEnemy warden = wardens[0];
        warden.transform.position = new Vector3(-90, 0, 0);
        yield return Shoot(warden);
        Check.Equal(hitPoints[4], warden.HitPoints, "a warden after a bolt");
        yield return StartCoroutine(FellWithRockets(warden));
        yield return Until(() => TPGameState.score == score + 35, 3, "the warden is scored");

        for (int left = spire.HitPoints; left > 0; left--)
        {
            Check.Equal(left, spire.HitPoints, "the spire");
            Check.Equal(left <= 10, spire.smokeEmitter.emit, "it smokes");
            yield return Shoot(spire);
        }
        Check.Equal(score + 35 + 80, TPGameState.score);
        Check.Equal(TPGameState.score.ToString(), Hud.scoreText.text, "the score on display after the spire");
    }

    IEnumerator FellWithRockets(TPEnemy warden)
    {
        foreach (TPColliderActor rocket in TPPlayer.instance.stageEffect.projectiles)
        {
            if (warden.HitPoints <= 0)
                break;
            rocket.transform.position = warden.transform.position.AtHeight(10);
            rocket.enabled = true;
            yield return Frames(6);
        }
    }

    IEnumerator ShootDown(TPEnemy enemy, int hitPoints, int points)
    {
        int score = TPGameState.score;
        int parts = enemy.transform.childCount;
        float shadowLength = enemy.shadow.localScale.z;
        for (int left = hitPoints; left > 0; left--)
        {
            yield return Until(() => !IsCharging(enemy) && enemy.transform.position.y == 0, 3, "it can be hurt");
            enemy.transform.position = Ahead(100);
            yield return Frames(2);
            Check.Equal(left, enemy.HitPoints, enemy.name);
            TestHost.Listen();
            yield return Shoot(enemy);
            yield return Seconds(0.2f);
        }
        yield return Until(() => !enemy.enabled, 3, enemy.name + " is gone");
        Check.True(TestHost.HeardPeak() > 0.01f, enemy.name + "'s end is heard");
        Check.Equal(score + points, TPGameState.score, enemy.name + ": score");

        enemy.enabled = true;
        yield return null;
        Check.Equal(hitPoints, enemy.HitPoints, enemy.name + " in its next life");
        Check.Equal(parts, enemy.transform.childCount, enemy.name + ": parts");
        // A hopper's grows with its height.
        if (!(enemy is TPEnemy4))
            Check.Equal(shadowLength, enemy.shadow.localScale.z, enemy.name + ": the length of its shadow");
        enemy.enabled = false;
    }
}

using System;
using System.Collections;
using VexilEngine;
using static TPStageDirector;

public class HeroTests : StageTest
{
    public IEnumerator HeRunsAndFiresAtOnceAndStopsAtTheWall()
    {
        yield return QuietGame(TPGameMode.Normal);
        Check.Equal(3, TPGameState.itemACount, "domes");
        Check.Equal(3, TPGameState.itemBCount, "flares");
        moveThumb.Push(Vector3.right);
        yield return Seconds(1);
        Check.Near(Vector3.right * 100, Hero.position, 8, "a second's run");
        Check.Near(Vector3.right, Hero.forward, 0.01f, "where he looks");

        TPEnemy mite = Place(mites, Hero.position + Vector3.left * 90);
        fireThumb.Push(Vector3.left);
        yield return Until(() => mite.HitPoints == 0, 2, "the mite behind him is hit");
        yield return Seconds(1);
        Check.Equal(72f, TPGameState.forwardSpeed, "his speed while he aims");
        yield return Seconds(6);
        Check.Near(Vector3.right * 575, Hero.position, 0.1f, "at the wall");
        Check.True(TPCameraZoom.viewCamera.transform.position.x < 540, "the view stays inside the arena");
        Check.True(TPGameState.playerProp.aimAudio.isPlaying, "his guns are heard");
        fireThumb.Lift();
        yield return Frames(3);
        Check.False(TPGameState.playerProp.aimAudio.isPlaying, "they are still heard");
        moveThumb.Lift();
        yield return Frames(3);
        Check.False(TestHost.IsPlaying(TPPlayer.instance.heroAnimation, TPClips.Run), "he runs on the spot");
    }

    public IEnumerator WhoeverIsThrownAtTheWallStaysOnTheStage()
    {
        yield return QuietGame(TPGameMode.Normal);
        Hero.position = new Vector3(560, 0, 0);
        yield return Frames(2);
        TPEnemy gulper = Place(gulpers, new Vector3(470, 0, 0));
        yield return Frames(2);
        yield return Shoot(gulper);
        yield return Until(() => TPGameState.lives == 2, 2, "it rams him");
        yield return Throughout(() => Hero.position.x <= 575.1f, 2, "he is inside the wall");
    }

    public IEnumerator HeFiresAsOftenOnASlowMachine()
    {
        yield return QuietGame(TPGameMode.Normal);
        fireThumb.Push(Vector3.left);
        foreach (float framesInOne in new[] { 1, 2, 3, 4 })
        {
            Time.timeScale = framesInOne;
            TPScoreReporter.shotCount = 0;
            int flashes = 0;
            for (float end = Time.time + 4; Time.time < end;)
            {
                yield return TPWait.EndOfFrame;
                if (TPGameState.playerProp.twinFlashes[0].enabled)
                    flashes++;
            }
            Check.Near(30, TPScoreReporter.shotCount, 2, $"shots in 4 s at {30 / framesInOne} frames a second");
            Check.Near(TPScoreReporter.shotCount, flashes, 1, "each with a flash");
        }
    }

    public IEnumerator HeStaysWholeInThePictureInEveryCornerOfTheStage()
    {
        yield return QuietGame(TPGameMode.Normal);
        foreach (var corner in new[] { new Vector3(-1, 0, -1), new Vector3(1, 0, -1), new Vector3(-1, 0, 1) })
        {
            Hero.position = corner * 570;
            moveThumb.Push(corner);
            yield return Seconds(0.5f);
            foreach (float height in new[] { 0f, 20f })
            {
                Vector3 point = TPCameraZoom.viewCamera.WorldToScreenPoint(Hero.position.AtHeight(height));
                Check.True(new Rect(60, 50, 360, 230).Contains(point), $"{point} is well inside the picture");
            }
        }
    }

    public IEnumerator AHitCostsALifeAndProtectsForThreeSecondsEvenPastTheEndOfAFlare()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGaugeTriggerA spire = RaiseSpire(Ahead(80));
        wardens[0].Retire();
        int wholeSpire = spire.HitPoints;
        Place(mites, Ahead(25));
        yield return Until(() => TPGameState.lives == 2, 1, "the mite bites");
        float bitten = Time.time;
        yield return Tap(Hud.itemSlotB);
        yield return Seconds(0.6f);
        yield return Tap(Hud.itemSlotB);
        yield return Until(() => !TPPlayer.hitLock, 5, "the protection ends");
        Check.Near(3, Time.time - bitten, 0.25f, "protection");
        Check.True(Hero.position.z < -10, "it has thrown him back");
        Check.Equal(0.5f, TPPlayer.instance.bodyRenderer.material.color.r, "how red he is");
        Check.Equal("2 2", $"{TPGameState.lives} {TPGameState.itemBCount}", "lives and flares");
        Check.True(spire.HitPoints < wholeSpire, "the flare has struck the spire");
        TPStageObjects.SpawnWanderer(Hero.position + Vector3.right * 60);
        yield return Until(() => TPGameState.lives == 1, 4, "a wisp finds and strikes him");
        Check.Equal(1, Array.FindAll(Hud.lifeIcons, icon => icon.enabled).Length, "hearts on display");
        Check.Equal(TPGameState.HidePosition, TPStageObjects.wisps[0].shadow.position, "its shadow");
    }

    public IEnumerator OnEasyAFlareGoesOffInPlaceOfAHit()
    {
        yield return QuietGame(TPGameMode.Easy);
        Check.True(TPGameState.itemACount == 0 && !Hud.itemButtonA.enabled, "there are no domes, nor a button for them");
        TPEnemy unseen = Place(mites, Ahead(-400));
        TPEnemy biter = Place(mites, Ahead(25));
        TPStageObjects.SpawnWanderer(Vector3.right * 60);
        yield return Until(() => TPGameState.itemBCount == 4, 1, "one of five flares is spent");
        yield return Until(() => !TPPlayer.hitLock, 1.5f, "the protection ends with the blast");
        Check.Equal(3, TPGameState.lives);
        Check.Equal(0, biter.HitPoints, "the mite in view");
        Check.False(TPStageObjects.wisps[0].enabled, "the wisp flies on");
        Check.Equal(1, unseen.HitPoints, "the mite out of view");

        Place(mites, Ahead(12));
        yield return Until(() => TPGameState.itemBCount == 3, 1, "the next hit takes another at once");
        yield return Throughout(() => Hud.itemSlotB.texture.name != "Flare4", 1, "the display does not lag behind");
        Check.Equal("Flare3", Hud.itemSlotB.texture.name, "the flares on display");

        yield return Until(() => !TPPlayer.hitLock, 1, "its protection ends, too");
        Place(gulpers, Ahead(12));
        yield return Until(() => TPGameState.lives == 2, 1, "a gulper is too quick for a flare");
    }

    public IEnumerator TheDomeSheltersHimForTwelveSeconds()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.itemButtonA);
        yield return Until(() => TPPlayer.inShelter, 2, "the dome stands");
        Check.True(TPStageObjects.stageProp.canopyRenderer.enabled, "it is seen");
        Check.True(Hero.InverseTransformPoint(TPGameState.shelterCentre).z > 50, "it stands ahead of him");
        float start = Time.time;
        TPEnemy mite = Place(mites, Hero.position + Vector3.left * 5);
        yield return Until(() => Vector3.Distance(mite.transform.position, TPGameState.shelterCentre) < 20, 2,
                           "the pull");
        yield return Seconds(8);
        yield return Tap(Hud.itemButtonA);
        Check.Equal(2, TPGameState.itemACount, "domes, of which none is wasted on one that stands");
        // Once it has fallen, the mite may strike in the same frame.
        int livesInside = 0;
        yield return Until(() =>
        {
            livesInside = TPStageProp.sheltering ? TPGameState.lives : livesInside;
            return !TPStageProp.sheltering;
        }, 4, "the dome falls");
        Check.Near(12, Time.time - start, 1);
        Check.Equal(3, livesInside, "lives");
        yield return Until(() => Hud.itemButtonA.texture.name == "Dome2", 3, "the button offers the next");
        Check.False(TPPlayer.inShelter);
        Check.False(TPScene.Find<TPParticleToggleB>(TPObjectNames.PropEffect).enabled, "its field is still seen");
        yield return Until(() => !TPHud.itemABusy, 3, "the next dome can be thrown");
    }

    public IEnumerator FiveLobsMakeAChargeOfNine()
    {
        ExpectLog("A charge grows to 9");
        yield return QuietGame(TPGameMode.Hard);
        for (int lob = 0; lob < 5; lob++)
        {
            TPStageObjects.SpawnMarker();
            yield return Seconds(0.3f);
        }
        var charge = TPScene.Find<TPParticleTarget>(TPObjectNames.Charge + 0);
        Check.True(charge.coreEmitter.minSize > 10, "it has grown to be seen");
        Check.Equal(9, charge.Power);
        Check.Near(6, charge.LifeTime);

        TPEnemy hive = Place(hives, charge.transform.position);
        yield return Until(() => !charge.enabled, 1, "it goes off");
        Check.Equal(10 - 9, hive.HitPoints);

        TPStageObjects.SpawnLandingMark(Ahead(200));
        var charges = new TPObjectRing<TPParticleTarget>(TPObjectNames.Charge, 10);
        yield return Until(() => charges.ActiveCount == 0, 2.5f, "one that nothing touches burns out");
    }

    public IEnumerator ALobThatMissesItsChargeIsFreeAgainAndAnInterruptedDashRunsOut()
    {
        yield return QuietGame(TPGameMode.Normal);
        var lobs = new TPObjectRing<TPStageMarker>(TPObjectNames.Lob, 5);
        var charges = new TPObjectRing<TPParticleTarget>(TPObjectNames.Charge, 10);
        Destroy(charges[0].collider);
        TPStageObjects.SpawnMarker();
        yield return Until(() => lobs.ActiveCount == 0, 0.5f, "the lob is free");
        Check.True(waited > 0.25f, "it has waited for its charge");

        fireThumb.Push(Vector3.left);
        yield return Seconds(1);
        fireThumb.Lift();
        yield return Until(() => TPGameState.forwardSpeed > TPGameState.HeroSpeed, 0.5f, "he dashes");
        TPGameState.playerFollower.enabled = false;
        yield return Until(() => TPGameState.forwardSpeed == TPGameState.HeroSpeed, 1, "his speed is back");
    }

    public IEnumerator ALauncherIsPickedUpFiredAndThrownAway()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPPickup launcher = TPItemDrops.launchers.Drop(new Vector3(100, 0.4f, -7));
        Check.Near(new Vector3(100, 5, -7), launcher.transform.position);
        TPPickup another = TPItemDrops.launchers.Drop(Ahead(200));
        yield return Seconds(1.2f);
        another.transform.position = launcher.transform.position * 1.4f;
        moveThumb.Push(launcher.transform.position);
        yield return Until(() => TPGameState.counterMode == TPCounterMode.Launcher, 2, "he takes it");
        Vector3 start = Hero.position;
        yield return Seconds(1);
        Check.Near(85, Vector3.Distance(start, Hero.position), 4, "a second's way, which is slow");
        Check.True(TestHost.IsPlaying(TPPlayer.instance.heroAnimation, TPClips.Run), "his legs move");
        moveThumb.Lift();
        Check.True(TPStageEffect.ammo >= 25 && TPStageEffect.ammo <= 34, "25 to 34 rockets");
        Check.True(another.enabled, "the other one, which lies in his way, is left there");

        yield return ListenToEffects();
        fireThumb.Push(Vector3.forward);
        yield return Frames(6);
        Check.True(TestHost.HeardPeak() > 0.01f, "a rocket is heard");
        foreach (TPEnemyPool pool in new[] { mites, hoppers })
        {
            TPEnemy creature = Place(pool, Hero.position + Ahead(120));
            TPEnemy neighbour = Place(mites, creature.transform.position + Vector3.right * 20);
            yield return Until(() => creature.HitPoints == 0, 1.5f, "a rocket hits " + creature.name);
            yield return Frames(3);
            Check.Equal(0, neighbour.HitPoints, "the mite beside it");
        }
        start = Hero.position;
        moveThumb.Push(Vector3.right);
        yield return Seconds(1);
        Check.Near(57, Vector3.Distance(start, Hero.position), 4, "a second's way while he fires");
        moveThumb.Lift();
        TPStageEffect carried = TPPlayer.instance.stageEffect;
        yield return Until(() => carried.smoke[0].emit, 10, "it smokes");
        Check.Equal(5, TPStageEffect.ammo, "the rockets left");
        yield return Until(() => TPGameState.counterMode == TPCounterMode.OnFoot, 2, "it is spent");
        Check.True(TPGameState.playerProp.enabled, "his own guns are back");

        yield return Until(() => !carried.enabled, 2, "it is gone");
        fireThumb.Lift();
        ((TPParticleActor)another).Load(9);
        another.transform.position = Hero.position;
        yield return Until(() => carried.enabled, 0.2f, "he takes one that somebody has used");
        Check.Equal(9, TPStageEffect.ammo, "its rockets");
        Check.True(carried.bodyRenderer.material.name.StartsWith(carried.normalMaterial.name), "the next one is solid");
    }

    public IEnumerator AnEmptyGaugeEndsTheGameOnceAndDropsTheSuspendedOne()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGameState.SaveSuspendedGame();
        TPGameState.savingGame = false;
        // Each ending would report one achievement for this score.
        TPGameState.score = 6000;
        Parlane.ResultHandler noteEnding = success => Note("ending");
        Parlane.OnAchievementSubmitted += noteEnding;
        TPGameState.gauge = 2;
        TPDefeatRecords.Count(TPDefeatGroup.Gulpers);
        RaiseSpire(Ahead(400));
        RaiseSpire(Ahead(-400));
        yield return Until(() => !TPGameState.playing, 5, "the game ends");
        Check.Equal(1, PlayerPrefs.GetInt(TPSaveKeys.LifetimeTotal(TPDefeatGroup.Gulpers)), "gulpers on record");
        Check.True(TPGameState.gaugeEmpty);
        Check.Equal("BeaconOut", Hud.bigMessage.texture.name, "what he is told");
        Check.Equal("GameOverMusic", Music());
        yield return Seconds(8);
        Parlane.OnAchievementSubmitted -= noteEnding;
        CheckNotes("ending");
        Transform view = TPCameraZoom.viewCamera.transform;
        Vector3 side = view.right;
        yield return Seconds(1);
        Check.Near(13, Vector3.Angle(side, view.right), 1, "the camera's way round him");
        Check.Equal(0f, TPGameState.gauge);
        Check.Near(Vector3.zero, TPScene.Find<Transform>("Beacon/Lighthouse/Tower/Flame").localScale, 0.01f, "flame");
        Check.Equal(0, triggers.ActiveCount, "spires at work");
        Check.False(TPGameState.HasSuspendedGame);
        Check.False(PlayerPrefs.HasKey(TPSaveKeys.SavedScore) || PlayerPrefs.HasKey("Enemy6Active24"), "cleared keys");
        Check.True(PlayerPrefs.HasKey(TPSaveKeys.SavedPhase) && PlayerPrefs.HasKey("DropEActive0"), "kept keys");
    }

    public IEnumerator TheBeaconPalesWhileItHidesSomebody()
    {
        yield return QuietGame(TPGameMode.Normal);
        Material beacon = Find<TPSeeThrough>().fadingMaterial;
        TPEnemy mite = Place(mites, new Vector3(-68, 0, 40));
        yield return Until(() => beacon.color.a < 0.3f, 1, "it pales before a mite");
        mite.Retire();
        yield return Until(() => beacon.color.a == 1, 1, "it is back");
        Hero.position = new Vector3(-68, 0, 14);
        yield return Until(() => beacon.color.a < 0.3f, 1, "it pales around the hero");
    }
}

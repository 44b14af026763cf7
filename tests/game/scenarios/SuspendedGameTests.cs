using System.Collections;
using VexilEngine;
using static TPStageDirector;

public class SuspendedGameTests : StageTest
{
    public IEnumerator EverythingOnTheStageComesBack()
    {
        yield return QuietGame(TPGameMode.Hard);
        yield return Buy(TPOffer.Turret);
        yield return Buy(TPOffer.Skimmer);
        yield return Tap(Hud.itemButtonA);
        yield return Until(() => TPStageProp.sheltering && TPStageProp.shelterTime == 7.5f, 7,
                           "the dome is half spent");
        TPHud.ShowWeapon(TPWeapon.Lob);
        TPGameState.score = 1234;
        TPGameState.lives = 2;
        TPGameState.gauge = 87.6f;
        TPGameState.phase = 1;
        TPGameState.phaseTime = 59;
        TPGameState.dropCount = 5;
        Hero.position = new Vector3(40, 0, -20);
        var gulper = (TPEnemy2)Place(gulpers, Ahead(400));
        gulper.Grow(3);
        Place(mites, Ahead(-400)).HitPoints = 0;
        Place(mites, Ahead(-450)).HitPoints = 1;
        RaiseSpire(new Vector3(400, 0, 400)).HitPoints = 17;
        wardens[0].HitPoints = 3;
        TPItemDrops.hearts.Drop(Ahead(300));
        TPItemDrops.hearts.Drop(Ahead(700));
        ((TPParticleActor)TPItemDrops.launchers.Drop(Ahead(-300))).Load(4);

        TPGameState.SaveSuspendedGame();
        TPFrontEndMenu.gameMode = TPGameMode.Easy;
        yield return Resume();
        Check.Equal("Hard 1234 2 87 5 2 3", $"{TPFrontEndMenu.gameMode} {TPGameState.score} {TPGameState.lives} " +
                    $"{TPGameState.gauge} {TPGameState.dropCount} {TPGameState.itemACount} {TPGameState.itemBCount}");
        Check.Equal(87f, TPPlayer.instance.gaugeBar.pixelInset.width, "the gauge on display");
        Check.Equal("1234", Hud.scoreText.text, "the score on display");
        Check.Equal(TPWeapon.Lob, TPGameState.weaponLevel);
        Check.Near(new Vector3(40, 0, -20), Hero.position);
        Check.Equal(7f, TPStageProp.shelterTime, "the dome");
        Check.Equal(1, TPGameState.activeTurrets, "turrets");
        Check.Equal(85f, TPGameState.turrets[0].timeLeft);

        gulper = (TPEnemy2)gulpers[0];
        Check.Near(Ahead(400), gulper.transform.position, 5);
        Check.Equal("3 11", $"{gulper.Size} {gulper.HitPoints}", "the gulper");
        Check.Equal(1, mites.ActiveCount, "mites, without the one that was falling");
        Check.Equal("1 17 3", $"{mites[1].HitPoints} {triggers[0].HitPoints} {wardens[0].HitPoints}");
        Check.Near(new Vector3(0, 5, 300), TPScene.Find<Transform>(TPObjectNames.HeartPickup + 0).position);
        Check.Near(new Vector3(0, 5, 550), TPScene.Find<Transform>(TPObjectNames.HeartPickup + 1).position);
        Check.True(TPScene.Find<TPParticleActor>(TPObjectNames.LauncherPickup + 0).smoke[0].emit, "a launcher smokes");
        yield return Until(() => !TPGameState.paused, 3, "the countdown ends");
        yield return Seconds(1.8f);
        Check.True(TPPlayer.hitLock, "nothing hurts him for two seconds");
        yield return Until(() => TPGameState.phase == 2, 0.1f, "the third phase comes when it would have come");
        Hero.position = TPGameState.counterItemA.transform.position;
        yield return Until(() => TPGameState.counterEngaged, 0.2f, "he boards the skimmer that waited");
    }

    public IEnumerator TheHeroComesBackInWhateverHeWasSteering()
    {
        foreach (TPOffer offer in new[] { TPOffer.Walker, TPOffer.Skimmer })
        {
            yield return QuietGame(TPGameMode.Normal);
            yield return Board(offer);
            TPGameState.counterA = TPGameState.counterB = 40;
            TPGameState.boostCharge = TPGameState.beamCharge = 30;
            yield return SuspendAndResume();
            Check.Near(30, offer == TPOffer.Walker ? TPGameState.beamCharge : TPGameState.boostCharge, 1, "the charge");
            yield return StartCoroutine(ResumeAndMoveOn());
            Check.Equal(40, offer == TPOffer.Walker ? TPGameState.counterB : TPGameState.counterA, "the hull");
            Check.True(offer == TPOffer.Walker || TPGameState.boostCharge > 35, "the boost goes on refilling");
            Transform gauges = offer == TPOffer.Walker ? Hud.walkerPanel : Hud.skimmerPanel;
            Check.Equal(0f, gauges.position.x, "where its gauges are on the screen");
            Check.Equal(36f, TPCameraZoom.viewCamera.fieldOfView, "the view from a vehicle");
        }

        yield return QuietGame(TPGameMode.Normal);
        TPPlayer.instance.stageEffect.PickUp(12);
        yield return StartCoroutine(ResumeAndMoveOn());
        Check.Equal(12, TPStageEffect.ammo);
    }

    public IEnumerator ABreakNeitherRevivesAWardenNorDoublesTheBeaconsRecovery()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        RaiseSpire(Ahead(-400));
        wardens[0].Retire();
        TPGameState.gauge = 50;
        yield return SuspendAndResume();
        Check.Equal(1, triggers.ActiveCount, "spires");
        Check.Equal(0, wardens.ActiveCount, "wardens");

        Find<TPStageDirector>().enabled = false;
        yield return Seconds(12);
        Check.Equal(56f, TPGameState.gauge);
        Check.Equal(TPPictures.Plain, TPPlayer.instance.gaugeBar.color, "the bar once it has flashed");
    }

    public IEnumerator NeitherABreakNorLeavingAsItFallsKeepsASpireFromGivingBackWhatItTook()
    {
        yield return QuietGame(TPGameMode.Normal);
        StopRegeneration();
        RaiseSpire(Ahead(400));
        yield return Until(() => TPGameState.gauge == 102, 7, "it has drained six points");
        yield return SuspendAndResume();
        StopRegeneration();
        yield return Until(() => !TPGameState.paused, 3, "the countdown ends");

        triggers[0].HitPoints = 1;
        yield return Shoot(triggers[0]);
        Check.Equal(102f, TPGameState.gauge, "as it begins to fall");
        TPGameState.SaveSuspendedGame();
        Check.Equal(106f, PlayerPrefs.GetFloat(TPSaveKeys.SavedGauge), "kept as it begins to fall");
        yield return Until(() => TPGameState.gauge == 104, 4, "it has given back half");
        yield return SuspendAndResume();
        Check.Equal(106f, TPGameState.gauge);
    }

    public IEnumerator ARestoredDomeStandsAsItDidAndGivesWayToANewOneAndOneNearlySpentIsNotKept()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.itemButtonA);
        yield return Until(() => TPStageProp.shelterTime == 6, 8, "the dome is half spent");
        Vector3 canopy = TPStageObjects.stageProp.canopyRenderer.transform.position;
        yield return SuspendAndResume();
        Check.Near(canopy, TPStageObjects.stageProp.canopyRenderer.transform.position, 0.01f, "the canopy");
        yield return Until(() => !TPGameState.paused, 3, "the countdown ends");
        yield return Tap(Hud.itemButtonA);
        yield return Until(() => TPStageProp.sheltering && TPStageProp.shelterTime > 11, 2, "a new dome stands");

        yield return Until(() => TPStageProp.shelterTime == 3, 10, "it is nearly spent");
        yield return SuspendAndResume();
        Check.False(TPStageProp.sheltering);
    }

    public IEnumerator WhatHeIsAboutToThrowIsStillHis()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.itemSlotB);
        yield return Tap(Hud.itemButtonA);
        yield return Until(() => Find<TPActorC>().enabled, 0.3f, "the flare flies");
        yield return SuspendAndResume();
        Check.Equal("3 3", $"{TPGameState.itemACount} {TPGameState.itemBCount}", "domes and flares");
    }

    public IEnumerator ASpireKeepsItsPlaceAndDefeatsAreCountedOnce()
    {
        yield return QuietGame(TPGameMode.Normal);
        foreach (int place in new[] { 7, 2 })
            RaiseSpire(Find<TPStageDirector>().triggerPlaces[place].position + Ahead(70)).Place = place;
        for (int defeat = 0; defeat < 8; defeat++)
            TPDefeatRecords.Count(TPDefeatGroup.Gulpers);
        TPDefeatRecords.GrantDropBonuses();
        Check.Near(0.1f, TPItemDrops.dropBonus[(int)TPDefeatGroup.Gulpers], 1e-6f, "what three of them add to the chance");

        yield return SuspendAndResume();
        Check.Equal("7 2", $"{triggers[0].Place} {triggers[1].Place}");
        Check.Equal(8, TPDefeatRecords.Lifetime(TPDefeatGroup.Gulpers));
    }

    public IEnumerator NeitherTheTutorialNorANewGameInheritsFromASuspendedOne()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.itemButtonA);
        yield return Until(() => TPStageProp.sheltering, 2, "the dome stands");
        TPScoreReporter.shotCount = 321;
        TPGameState.SaveSuspendedGame();

        TPInGameMenu.SetTutorialMode();
        Application.LoadLevel(TPLevels.Tutorial);
        yield return Frames(10);
        Check.False(TPStageProp.sheltering || TPHud.itemABusy, "the dome in the tutorial");
        TPGameState.SaveSuspendedGame();
        Check.True(TPGameState.HasSuspendedGame && TPSavedObject.Dome.IsActive, "the stored dome");
        Check.Equal(321, PlayerPrefs.GetInt(TPSaveKeys.ReporterCounterB));

        yield return QuietGame(TPGameMode.Normal);
        Check.False(TPStageProp.sheltering, "the dome in a new game");
    }

    public IEnumerator NoStoredValueStopsTheGame()
    {
        string[] keys = {
            "SavedGameMode", "SavedStage", "SavedPhase", "SavedLives", "SavedGauge", "SavedScore", "SavedDigitCount",
            "SavedItemACount", "SavedItemBCount", "SavedPlayerX", "SavedPlayerRotY", "SavedEnemy6CountA", "Enemy6Data0",
            "Enemy2Extra0", "Enemy2Value0", "Enemy2X0", "SavedPropValue", "SavedColliderAValue", "DropEKind0", "Volume",
            "Enemy5Value14", "GaugeTriggerValue1",
        };
        string[] flags = {
            "Enemy2Active0", "Enemy5Active14", "GaugeTriggerActive1", "SavedPropActive", "SavedColliderAOn",
            "DropEActive0", "SavedCounterAState", "SavedCounterBState",
        };
        foreach (float garbage in new[] { -7, 1e9f, float.NaN })
        {
            yield return QuietGame(TPGameMode.Normal);
            TPGameState.SaveSuspendedGame();
            foreach (string key in keys)
                PlayerPrefs.SetFloat(key, garbage);
            foreach (string key in flags)
                PlayerPrefs.SetInt(key, 1);
            // Out of the way of the walker, which he boards at once.
            foreach (string key in new[] { "Enemy2Z0", "Enemy5Z14", "GaugeTriggerZ1" })
                PlayerPrefs.SetFloat(key, 400);
            yield return Resume();
            Check.Equal(garbage > 0 ? "17 4 30" : "1 1 1",
                        $"{gulpers[0].HitPoints} {wardens[14].HitPoints} {triggers[1].HitPoints}", "hit points");
            yield return Until(() => !TPGameState.resuming || !TPGameState.playing, 6, "play goes on");
        }
    }

    IEnumerator ResumeAndMoveOn()
    {
        TPCounterMode mode = TPGameState.counterMode;
        Vector3 place = target.position;
        yield return SuspendAndResume();
        Check.Equal(mode, TPGameState.counterMode);
        Check.Near(place, target.position, 1, mode.ToString());
        yield return Until(() => !TPGameState.paused, 3, "the countdown ends");
        moveThumb.Push(-Vector3.forward);
        yield return Seconds(2);
        Check.True(target.position.z < place.z - 100, mode + " moves");
        int music = TPGameState.counterEngaged ? 3 : 1;
        Check.True(TPScene.Find<AudioSource>(TPObjectNames.MusicObject + music).isPlaying, "its music is back");
    }
}

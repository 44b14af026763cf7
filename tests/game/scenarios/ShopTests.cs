using System;
using System.Collections;
using VexilEngine;
using static TPStageDirector;

/// What the shop sells.
public class ShopTests : StageTest
{
    public IEnumerator TheSkimmerTakesHitsUntilItIsWreckedAndCanBeBoughtAgain()
    {
        return RideToRuin(TPOffer.Skimmer, () => TPGameState.counterA, 3, 9, 19);
    }

    public IEnumerator TheWalkerTakesHitsUntilItIsWreckedAndCanBeBoughtAgain()
    {
        return RideToRuin(TPOffer.Walker, () => TPGameState.counterB, 3, 5, 10);
    }

    public IEnumerator ABoostThatEmptiesItsGaugeEndsAndNeedsANewPress()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        Vector2 button = CentreOf(Hud.boostButton);
        Press(3, button.x, button.y);
        yield return Until(() => TPCounterItemA.boostActive, 0.2f, "the boost starts");
        Check.Equal(435, TPGameState.speed, "the kick");
        Check.Near(108 - 1.8f, TPGameState.boostCharge, 0.01f, "the gauge after one pass");
        yield return Until(() => TPGameState.boostCharge < 54, 5, "the gauge is half empty");
        Check.Equal(300, TPGameState.speed, "the speed of a boost");
        yield return Until(() => !TPCounterItemA.boostActive, 5, "the gauge is empty");
        Check.Near(0, TPGameState.boostCharge, 1.81f, "the gauge");

        yield return Throughout(() => TPGameState.speed == 160 && !TPCounterItemA.boostActive, 2, "it cruises");
        Check.False(TPGameState.counterItemA.boostEmitters[0].emit, "the boost's flames burn on");
        float charge = TPGameState.boostCharge;
        yield return Until(() => TPGameState.boostCharge != charge, 0.2f, "the gauge refills");
        Check.Near(charge + 0.6f, TPGameState.boostCharge, 0.01f, "a step of the refill");

        Release(3);
        yield return Frames(2);
        yield return Tap(Hud.boostButton);
        Check.True(TPGameState.boostCharge < charge && TPGameState.speed < 50, "a new press boosts, then brakes");
        yield return Until(() => TPCameraZoom.viewCamera.fieldOfView < 32, 0.3f, "the view snaps in at every boost");
        yield return Until(() => TPGameState.speed == 160, 1.2f, "the speed is back");
        yield return Until(() => TPCameraZoom.viewCamera.fieldOfView == 36, 1, "the view opens again");
        yield return Until(() => TPGameState.blastKnockDistance > 53, 0.2f, "it throws what it rams as far as before");

        yield return SuspendAndResume();
        yield return Throughout(() => TPGameState.speed == 160, 3.5f, "a resumed ride cruises");
    }

    public IEnumerator AFingerThatSlidesOntoTheButtonBoostsEvenAfterAnotherRanTheGaugeDry()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        Vector2 button = CentreOf(Hud.boostButton);
        TPGameState.boostCharge = 1;
        Press(3, button.x, button.y);
        yield return Until(() => TPGameState.boostCharge > 2, 2, "the gauge runs dry and refills");
        Release(3);
        yield return Frames(2);
        Press(3, 240, 200);
        yield return Frames(2);
        Move(3, button.x, button.y);
        yield return Until(() => TPCounterItemA.boostActive, 0.2f, "the boost starts");
    }

    public IEnumerator TheSkimmerCrossesTheMiddleOfTheArenaInAStraightLineAndFiresAllTheWay()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        target.position = new Vector3(-200, 0, 8);
        TPGameState.counterItemA.RecallDriver();
        var bolts = new TPObjectRing<TPShot>(TPObjectNames.Bolt, 20);
        Check.Equal(0, bolts.ActiveCount, "bolts while it stands");
        yield return ListenToEffects();
        moveThumb.Push(Vector3.right);
        yield return Throughout(() => Mathf.Abs(target.position.z - 8) < 6, 3, "it keeps its line");
        Check.True(target.position.x > 150, "it has passed the beacon");
        Check.True(bolts.ActiveCount > 3, $"{bolts.ActiveCount} bolts are in the air");
        Check.True(TestHost.HeardPeak() > 0.01f, "they are heard");
        GUITexture marker = ((TPRoamingEnemy)Place(hives, new Vector3(40, 0, 0))).edgeMarker;
        yield return Frames(3);
        Check.True(marker.enabled && marker.pixelInset.x < Screen.width / 4, "a creature to its left is marked there");
    }

    public IEnumerator NeitherABoostNorAGulperTakesAVehicleThroughTheWall()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        target.position = new Vector3(400, 0, 0);
        TPGameState.counterItemA.RecallDriver();
        moveThumb.Push(Vector3.right);
        yield return Seconds(0.5f);
        Vector2 button = CentreOf(Hud.boostButton);
        Press(3, button.x, button.y);
        yield return Throughout(() => target.position.x <= 575.1f, 3, "it boosts along the wall");
        Check.True(target.position.x > 570, "it has reached the wall");
        Place(mites, target.position);
        yield return Frames(3);
        Check.Equal(107, TPGameState.counterA, "the hull after it has rammed a mite");
        TPEnemy hopper = Place(hoppers, target.position);
        yield return Frames(3);
        Check.Equal(0, hopper.HitPoints, "the hopper that it has rammed");
        Release(3);
        yield return Frames(2);
        moveThumb.Lift();

        target.position = new Vector3(530, 0, 0);
        TPGameState.counterItemA.RecallDriver();
        foreach (float side in new[] { -8, 8 })
            Place(gulpers, target.position + new Vector3(-70, 0, side));
        yield return Until(() => TPGameState.counterA == 107 - 2 * 11, 2, "two gulpers shove it");
        for (int frame = 0; frame < 60; frame++)
        {
            yield return TPWait.EndOfFrame;
            Check.True(target.position.x <= 575.1f, "it is drawn inside the wall");
        }
        Check.True(target.position.x > 570, "they have shoved it to the wall");
    }

    public IEnumerator WhatHeThrowsOrCarriesAsHeBoardsStaysBesideTheVehicle()
    {
        yield return QuietGame(TPGameMode.Normal);
        Hero.position = new Vector3(300, 0, 300);
        TPEnemy mite = Place(mites, Hero.position + Ahead(140));
        SkipOpeningNotices();
        yield return Buy(TPOffer.Skimmer);
        Check.Equal("NoticeDelivery", Hud.noticeText.texture.name);
        Vector3 place = mite.transform.position;
        yield return Seconds(0.5f);
        Check.True(mite.transform.position.z > place.z + 10, "the landing clears a space");
        mite.Retire();
        yield return Seconds(1);
        TPPlayer.instance.stageEffect.PickUp(8);
        Place(mites, Hero.position);
        yield return Until(() => TPGameState.stunned, 1, "a mite stuns him");
        yield return Tap(Hud.itemButtonA);
        Vector3 vehicle = Hero.position = TPGameState.counterItemA.transform.position;
        yield return Until(() => TPStageProp.sheltering, 1, "the dome lands");
        Check.True(TPGameState.counterEngaged, "he has boarded");
        Check.Equal("NoticeBoarded", Hud.noticeText.texture.name);
        Check.Near(vehicle, TPGameState.shelterCentre, 80, "the dome's place");
        Check.Equal(1, TPItemDrops.launchers.InPlay, "launchers left behind");
        Check.Equal(TPCounterMode.Skimmer, TPGameState.counterMode);
        Check.False(TPGameState.stunned, "he is still stunned");
    }

    public IEnumerator AShoveOutlastsTheFlinchThatComesWithIt()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        Place(gulpers, target.position + Ahead(5));
        yield return Until(() => TPGameState.counterAHitActive, 1, "the gulper shoves the skimmer");
        gulpers[0].Retire();
        yield return Until(() => !TPGameState.counterAHitActive, 2, "it answers to the pad again");
        Check.Near(0.8f, waited, 3 * FrameTime, "the shove");
    }

    public IEnumerator AChargingGulperSpinsTheWalker()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        TPEnemy gulper = Place(gulpers, target.position + Ahead(110));
        yield return Frames(2);
        yield return Shoot(gulper);
        yield return Until(() => TPGameState.counterB == 108 - 25, 2, "it rams the walker");
        gulper.Retire();
        Transform walker = TPGameState.counterItemB.transform;
        Vector3 heading = walker.forward;
        yield return Until(() => Vector3.Angle(heading, walker.forward) > 150, 1, "the walker is spun round");
    }

    public IEnumerator AGulperThatTheWalkerTreadsOnIsPushedAsideAndStrikesItOnce()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        TPEnemy gulper = Place(gulpers, target.position + Ahead(5));
        yield return Until(() => TPGameState.counterB < 108, 1, "they touch");
        yield return Throughout(() => Mathf.Abs(gulper.transform.position.y) < 1, 1, "it stays on the ground");
        Check.True(gulper.DistanceTo(target.position) > 30, "it is pushed aside");
        Check.Equal(108 - 10, TPGameState.counterB, "the walker's hull");
    }

    public IEnumerator TheWalkersLegsMoveOnlyWhileItWalks()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        Animation body = TPGameState.counterItemB.bodyAnimation;
        Check.False(TestHost.IsPlaying(body, TPClips.Walk), "a standing walker walks on the spot");
        moveThumb.Push(Vector3.right);
        yield return Frames(3);
        Check.True(TestHost.IsPlaying(body, TPClips.Walk), "it walks");
    }

    public IEnumerator TheShopHidesTheWalkersGaugesAndSellsNoSecondVehicle()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        GUITexture gauge = TPScene.Find<GUITexture>("BeamFrame");
        Vector2 place = CentreOf(gauge);
        TPGameState.dropCount = 5;
        Hud.shop.enabled = true;
        yield return Frames(12);
        Photograph("shop-in-the-walker");
        Check.True(CentreOf(gauge).y > Screen.height, "the beam's gauge is out of the way");
        yield return Tap(((TPPopupWindow)Hud.shop).skimmerButton);
        Check.Equal(5, TPGameState.dropCount, "cogs");
        yield return Tap(((TPPopupWindow)Hud.shop).closeButton.picture);
        yield return Frames(8);
        Check.Near(place, CentreOf(gauge), 0, "its place afterwards");

        TPGameState.counterItemB.Withdraw();
        TPGameState.counterItemA.Deliver();
        Hud.shop.enabled = true;
        yield return Frames(12);
        yield return Tap(((TPPopupWindow)Hud.shop).walkerButton);
        Check.Equal(5, TPGameState.dropCount, "cogs of whoever asks for the walker while a skimmer waits");
    }

    public IEnumerator WhoOpensTheShopAsARideEndsGetsTheUsualViewBack()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        Check.Equal(36f, TPCameraZoom.viewCamera.fieldOfView, "the view from the skimmer");
        TPGameState.dropCount = 1;
        TPGameState.counterItemA.Withdraw();
        TPHud.ShowMarker();
        yield return Tap(Hud.markerButton.picture);
        yield return Frames(12);
        Check.True(Hud.shop.enabled, "the shop is open");
        yield return Tap(((TPPopupWindow)Hud.shop).closeButton.picture);
        yield return Seconds(1.5f);
        Check.Equal(31f, TPCameraZoom.viewCamera.fieldOfView);
    }

    public IEnumerator TheBeamBurnsUntilItIsEmptyAndThenRechargesInFull()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        TPEnemy hive = Place(hives, target.position + Vector3.right * 70);
        TPEnemy bystander = Place(hoppers, target.position + Vector3.left * 300);
        fireThumb.Push(Vector3.right);
        int passes = 0;
        for (int charge = TPGameState.beamCharge; charge > 0; charge = TPGameState.beamCharge, passes++)
            yield return Until(() => TPGameState.beamCharge != charge, 0.3f, "a pass");
        Check.Equal(54, passes, "passes");
        Check.Equal(0f, Hud.beamGauge.pixelInset.width, "the charge on display");
        Check.True(hive.HitPoints < 9, "the hive is burnt before it gets away");
        Check.True(bystander.HitPoints > 0, "the hopper behind the walker lives");

        TPEnemy latecomer = Place(hives, target.position + Vector3.right * 100);
        int steps = 0;
        for (int charge = 0; charge < 108; charge = TPGameState.beamCharge, steps++)
        {
            yield return Until(() => TPGameState.beamCharge != charge, 0.3f, "a step");
            Check.True(charge > 36 || latecomer.HitPoints == 9, "nothing burns meanwhile");
        }
        Check.Equal(36, steps, "steps");

        Behaviour beam = TPGameState.counterItemB.GetComponent<TPParticleBox>().beamSwitch;
        yield return Until(() => beam.enabled, 0.3f, "it burns again");
        moveThumb.Push(Vector3.left);
        fireThumb.Lift();
        yield return Until(() => TPGameState.counterItemB.transform.forward.x < 0, 0.3f, "he turns to where he walks");
        Check.False(beam.enabled, "the beam turns with him");

        fireThumb.Push(Vector3.right);
        yield return Until(() => beam.enabled, 0.3f, "it burns once more");
        hives.DisableAll();
        TPMusicPlayer.SetVolume(0);
        yield return Seconds(1);
        TestHost.Listen();
        yield return Seconds(0.3f);
        Check.True(TestHost.HeardPeak() > 0.02f, "it goes on humming");
        TPGameState.counterItemB.Withdraw();
        Check.False(beam.enabled, "the beam outlasts the walker");
    }

    public IEnumerator TurretsGuardTheHeroForNinetySeconds()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Buy(TPOffer.Turret);
        float bought = Time.time;
        yield return Buy(TPOffer.Turret);
        TPGameState.dropCount = 2;
        Check.False(TPPopupWindow.HasOffer, "a third turret on sale");

        yield return Seconds(1.5f);
        TPEnemy mite = Place(mites, Ahead(130));
        yield return Until(() => mite.HitPoints == 0, 4, "the mite is shot");
        Check.Equal(3, TPGameState.lives);
        yield return Until(() => Hud.noticeText.texture.name == "NoticeTurretLeaving", 95, "a farewell");
        yield return Until(() => TPGameState.activeTurrets == 1, 3, "it leaves");
        Check.Near(90 + 1.4f + 0.8f, Time.time - bought, 1);
        Check.True(Hud.markerButton.picture.enabled, "the shop's button is back");
    }

    public IEnumerator ATurretGoesOnToWhateverIsStillInRange()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Buy(TPOffer.Turret);
        yield return Seconds(1.5f);
        TPEnemy first = Place(mites, Ahead(60)), second = Place(mites, Ahead(-70));
        yield return Until(() => first.HitPoints == 0 && second.HitPoints == 0, 4, "both mites are shot");
        Check.Equal(3, TPGameState.lives);

        TPEnemy hive = Place(hives, Ahead(80));
        yield return Until(() => hive.HitPoints < 9, 2, "a hive is hit");
        hive.transform.position = Ahead(500);
        yield return Seconds(2);
        Check.Equal(0, new TPObjectRing<TPShot>(TPObjectNames.Bolt, 20).ActiveCount, "bolts for what has gone");
    }

    public IEnumerator ATurretGoesAlongWithAVehicle()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Walker);
        yield return Buy(TPOffer.Turret);
        yield return Seconds(1.5f);
        TPEnemy mite = Place(mites, target.position + Ahead(130));
        yield return Until(() => mite.HitPoints == 0, 4, "the mite is shot");
        Check.Equal(108, TPGameState.counterB, "the hull");
    }

    IEnumerator RideToRuin(TPOffer offer, Func<int> hull, int byMite, int byHive, int byWisp)
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(offer);
        TPCounterItem ride = offer == TPOffer.Walker ? (TPCounterItem)TPGameState.counterItemB : TPGameState.counterItemA;
        Check.True(ride.engagedRenderer.enabled, "he is seen in it");
        var music = TPScene.Find<AudioSource>(TPObjectNames.MusicObject + 3);
        Check.True(music.isPlaying, "a ride has its own music");
        Check.Equal(108, hull());
        yield return StartCoroutine(Ram(() => Place(mites, target.position + Ahead(5)), hull, byMite));
        Check.Equal(0, mites[0].HitPoints, "the mite");
        yield return StartCoroutine(Ram(() => Place(hives, target.position + Ahead(5)), hull, byHive));
        Check.True(hives[0].HitPoints < 9, "the hive is hurt as well");
        hives.DisableAll();
        GUITexture display = offer == TPOffer.Walker ? Hud.walkerHullGauge : Hud.skimmerHullGauge;
        Check.Equal((float)hull(), display.pixelInset.width, "the hull on display");
        Check.Equal(offer == TPOffer.Skimmer ? -1f : 0, Hud.firePadGroup.position.x, "where the fire pad is");
        while (hull() > 0)
            yield return StartCoroutine(Ram(() => TPStageObjects.SpawnWanderer(target.position), hull, byWisp));

        Check.Equal(TPCounterMode.OnFoot, TPGameState.counterMode);
        Check.Equal(0f, Hero.position.y, "the hero's height");
        Check.True(TPPlayer.hitLock && ride.burstEmitters[0].emit, "he is safe while the wreck burns");
        foreach (TPCounterItem vehicle in new TPCounterItem[] { TPGameState.counterItemA, TPGameState.counterItemB })
            Check.False(vehicle.engagedRenderer.enabled, "someone still sits in it");
        TPGameState.turrets[0].enabled = TPGameState.turrets[1].enabled = true;
        TPGameState.dropCount = (int)offer;
        yield return Until(() => !TPGameState.counterEngaged && !TPPlayer.hitLock, 4, "the wreck has burnt out");
        Check.True(Hud.markerButton.picture.enabled, "the shop, with nothing else to sell, is open again");
        TPGameState.turrets.DisableAll();
        Check.Equal(3, TPGameState.lives);
        Check.Equal(31f, TPCameraZoom.viewCamera.fieldOfView, "the view is that of a hero on foot");
        Check.False(Array.Exists(ride.burstEmitters, fire => fire.emit), "a fire burns on");
        Check.True(ride.transform.position.y < -100, "the wreck is off the stage");
        Check.False(music.isPlaying, "its music plays on");
        Check.Equal(0f, Hud.panelMain.position.x, "where the hearts are on the screen");

        Hero.position = new Vector3(570, 0, 570);
        yield return Board(offer);
        Check.Equal(108, hull());
        TPGameState.lives = 2;
        TPItemDrops.hearts.Drop(target.position.OnGround());
        TPItemDrops.cogs.Drop(target.position.OnGround());
        yield return Until(() => TPGameState.lives == 3 && TPGameState.dropCount == 1, 2, "it gathers a heart and a cog");
        Vector3 start = target.position;
        moveThumb.Push(Vector3.left);
        yield return Seconds(2);
        Check.True(target.position.x < start.x - 100, "the new one drives");
    }

    IEnumerator Ram(Action attack, Func<int> hull, int damage)
    {
        int before = hull();
        attack();
        yield return Until(() => hull() != before, 1, "the hit");
        Check.Equal(Mathf.Max(0, before - damage), hull(), "the hull");
        yield return Seconds(0.7f);
        Check.False(TPGameState.counterItemA.pulseRenderer.enabled, "a ring stays around the skimmer");
    }
}

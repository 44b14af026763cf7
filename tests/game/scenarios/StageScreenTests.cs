using System;
using System.Collections;
using VexilEngine;

public class StageScreenTests : StageTest
{
    public IEnumerator AKnobFollowsItsFingerUpToTheRimAndAButtonNeedsBothEndsOfATouch()
    {
        yield return QuietGame(TPGameMode.Normal);
        Vector2 centre = CentreOf(Hud.movePad.knob);
        Press(1, centre.x, centre.y);
        foreach (var reach in new[] { new Vector2(34, 34), new Vector2(36, 30), new Vector2(120, 30) })
        {
            yield return Frames(2);
            Move(1, centre.x, centre.y + reach.x);
            yield return Frames(2);
            Check.Near(reach.y, CentreOf(Hud.movePad.knob).y - centre.y, 0.5f, "the knob, for a finger at " + reach.x);
        }

        Vector2 dome = CentreOf(Hud.itemButtonA), flare = CentreOf(Hud.itemSlotB);
        Press(2, dome.x, dome.y);
        yield return Frames(2);
        Move(2, flare.x, flare.y);
        yield return Frames(2);
        Release(2);
        yield return Frames(2);
        Check.False(TPHud.itemABusy || TPHud.itemBBusy, "an item is thrown");
        Check.True(TPGameState.padAActive, "the pad is still held");
        Release(1);
        yield return Frames(2);
        Check.Near(0, CentreOf(Hud.movePad.knob).y - centre.y, 0.5f, "the knob, once it is let go");
    }

    public IEnumerator APauseFreezesTheStageUntilTwoSecondsAfterThePanelCloses()
    {
        yield return QuietGame(TPGameMode.Normal);
        Transform mite = Place(TPStageDirector.mites, Ahead(300)).transform;
        var panel = Find<TPOptionsMenu>();
        foreach (GUITexture resume in new[] { panel.resumeButton.picture, panel.resumeCorner })
        {
            fireThumb.Push(Vector3.forward);
            yield return Frames(3);
            Check.Equal(TPGameState.showPadZones, Hud.firePad.zone.enabled, "the held pad is lit");
            yield return Tap(Hud.pauseButton);
            fireThumb.Lift();
            Vector3 place = mite.position;
            yield return Frames(26);
            Check.Equal(0f, panel.hudElements[0].color.a, "the HUD under the panel");
            yield return Tap(panel.settings.layout.first);
            Check.Equal(!Hud.modeCycleButton.enabled, panel.settings.layout.second.enabled, "the HUD has switched");
            yield return Tap(panel.settings.guides.first);
            Check.Equal(TPGameState.showPadZones, panel.gameState.guideElements[0].enabled, "the touch pads show");
            Check.Equal(!TPGameState.showPadZones, panel.gameState.keyElements[0].enabled, "the keys show");

            yield return Tap(resume);
            Check.Equal("Countdown2", ((GUITexture)Hud.countdownFirst).texture.name, "where the countdown starts");
            int start = Time.frameCount, counted = 0;
            while (TPGameState.paused)
            {
                counted += Hud.countdownFirst.enabled || Hud.countdownSecond.enabled ? 1 : 0;
                Check.Near(place, mite.position, 0, "the mite stands still");
                yield return null;
            }
            Check.Near(13 + 60, Time.frameCount - start, 4, "frames until play goes on");
            Check.Near(60, counted, 2, "frames with a number on the screen");
            Check.Equal(TPPictures.Plain.a, panel.hudElements[0].color.a, "the HUD is back");
            Check.True(Hud.pauseButton.enabled, "the pause button is back");
            yield return Frames(2);
            Check.False(TPGameState.padBActive, "he fires on, though the finger was lifted meanwhile");
            Check.False(Hud.countdownFirst.enabled || Hud.countdownSecond.enabled, "the countdown stays on the screen");
        }
    }

    public IEnumerator WhoeverTurnsToAnotherWindowFindsThePausePanelWhenHeComesBack()
    {
        yield return QuietGame(TPGameMode.Normal);
        var panel = Find<TPOptionsMenu>();
        foreach (string moment in new[] { "while he plays", "during the countdown", "while he drives" })
        {
            if (moment == "while he drives")
            {
                yield return Until(() => !TPGameState.paused, 3, "play goes on");
                yield return Board(TPOffer.Skimmer);
            }
            TPDeviceSettings.persistentObject.gameObject.SendMessage("OnApplicationFocus", false);
            yield return Until(() => panel.enabled, 3, "the panel opens " + moment);
            yield return Frames(26);
            yield return Tap(panel.resumeButton.picture);
            yield return Until(() => !panel.enabled, 1, "it closes");
        }
    }

    public IEnumerator TheShopDarkensWhatIsTooDearAndOpensAgain()
    {
        yield return QuietGame(TPGameMode.Normal);
        var shop = (TPPopupWindow)Hud.shop;
        TPGameState.dropCount = 3;
        TPHud.SetDigit(3);
        TPHud.ShowMarker();
        yield return Seconds(1);
        yield return Tap(Hud.markerButton.picture);
        yield return Frames(12);
        Photograph("shop");
        Check.Equal(new Rect(60, 60, 128, 128), shop.turretButton.pixelInset, "the turret's place");
        Check.Equal(new Rect(300, 60, 128, 128), shop.walkerButton.pixelInset, "the walker's place");
        Check.Equal(new Rect(175, 130, 128, 128), shop.skimmerButton.pixelInset, "the skimmer's place");
        Check.True(shop.walkerButton.color.r < shop.skimmerButton.color.r, "the walker is dark");

        yield return Tap(shop.walkerButton);
        Check.True(shop.enabled && TPGameState.dropCount == 3, "the walker is not sold");
        yield return Tap(shop.closeButton.picture);
        yield return Until(() => !TPGameState.paused, 1, "play goes on");
        Check.Equal(31f, TPCameraZoom.viewCamera.fieldOfView, "the view is as wide as before");
        Check.False(shop.turretButton.enabled, "an offer stays on the screen");
        yield return Buy(TPOffer.Turret);
        Check.False(Hud.markerButton.picture.enabled, "the shop is offered to a hero without cogs");
    }

    public IEnumerator OnlyAHigherNoticeReplacesOneThatShows()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Seconds(12);
        foreach (TPNotice notice in new[] { TPNotice.GaugeLow, TPNotice.GaugeHalf, TPNotice.GaugeCritical })
        {
            TPHud.StartNotice(notice, 2.5f);
            yield return Seconds(0.8f);
            TPNotice expected = notice == TPNotice.GaugeHalf ? TPNotice.GaugeLow : notice;
            Check.Equal("Notice" + expected, Hud.noticeText.texture.name, "the notice after " + notice);
        }
        yield return Until(() => !Hud.noticeBanner.enabled, 4, "the banner closes");
    }

    public IEnumerator AScoreRanksAboveItsEqualsAndItsRowsDropIntoView()
    {
        TPRecordTable.Save(TPGameMode.Hard, new[] { 500, 400, 300, 9, 8, 7, 6, 5, 4 });
        yield return QuietGame(TPGameMode.Hard);
        var panel = Find<TPRecordPanel>();
        float startY = panel.table.rowPictures[0].pixelInset.y;

        TPGameState.score = 300;
        panel.enabled = true;
        yield return Frames(2);
        Check.Equal("500 400 300 300 9 8 7 6 5", string.Join(" ", TPRecordTable.Load(TPGameMode.Hard)), "the records");
        yield return Seconds(3.5f);
        Check.Near(291.6f, startY - panel.table.rowPictures[0].pixelInset.y, 0.01f, "the row's drop");
        Check.Equal(new Rect(30, 186, 56, 52), panel.marker.pixelInset, "the stamp is on the third row");
        Check.True(panel.table.rowPictures[2].color.b < panel.table.rowPictures[1].color.b, "the fresh score is lit");
        Check.Equal("300", panel.table.rowTexts[3].text, "the score below it, which has made room");
        Check.Equal("300", panel.scoreText.text, "the score outside the table");
        Check.Equal("HardHeader", panel.table.header.texture.name, "the headline");
        Check.Equal("7003:300", TestHost.SubmittedScores(), "what was submitted");
    }

    public IEnumerator AShopThatInterruptsASlideLeavesThePanelsInPlace()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPHud.SlidePanels(TPHudLayout.Skimmer);
        yield return Frames(2);
        Hud.shop.enabled = true;
        yield return Frames(12);
        Check.True(CentreOf(Hud.boostButton).y > Screen.height, "the boost button is out of the way");
        yield return Tap(((TPPopupWindow)Hud.shop).closeButton.picture);
        yield return Frames(8);
        Check.Near(Vector3.zero, Hud.skimmerPanel.position, 0, "the skimmer's panel");
        Check.Near(Vector3.left, Hud.panelMain.position, 0, "the main panel");
    }

    public IEnumerator TheWeaponButtonIsGoneWhileALauncherIsCarriedAndFromTheResults()
    {
        yield return QuietGame(TPGameMode.Normal);
        var screen = new Rect(0, 0, Screen.width, Screen.height);
        Func<bool> isInView = () => screen.Contains(CentreOf(Hud.modeCycleButton));
        TPStageEffect launcher = TPPlayer.instance.stageEffect;
        launcher.PickUp(9);
        Check.False(isInView(), "the button beside the launcher");
        launcher.DropAt(Ahead(300));
        Check.True(isInView(), "the button without it");
        yield return Seconds(1.2f);
        Hero.position = TPScene.Find<Transform>(TPObjectNames.LauncherPickup + 0).position.OnGround();
        yield return Until(() => launcher.enabled, 0.2f, "he picks it up again");
        Check.Equal(9, TPStageEffect.ammo, "its rockets");
        TPStageEffect.ammo = 0;
        launcher.DropAt(Hero.position);
        yield return Frames(2);
        TPItemDrops.launchers.Drop(Hero.position);
        yield return Until(() => launcher.enabled, 0.2f, "he picks up a new one");
        Check.True(TPStageEffect.ammo >= 25, "it is full");
        TPPlayer.instance.EndGameByGauge();
        Check.False(isInView(), "the button on the results");
        Check.False(screen.Contains(CentreOf(Hud.firePad.zone)), "the fire pad on the results");
    }

    public IEnumerator WhoeverStillFiresAsTheGameEndsGetsToSeeTheResultsAndPlaysTheSameArenaAgain()
    {
        yield return QuietGame(TPGameMode.Hard);
        Vector2 pad = CentreOf(Hud.firePad.zone);
        TPHud.ShowWeapon(TPWeapon.Lob);
        Check.False(Find<TPRecordPanel>().scoreText.enabled, "the results' score lies on that of the display");
        TPPlayer.instance.EndGameByGauge();
        Press(2, pad.x, pad.y - 20);
        yield return Frames(3);
        Release(2);
        yield return Seconds(1);
        Check.Equal(TPLevels.Stage, Application.loadedLevelName, "the level after a shot");
        Check.True(Find<TPRecordPanel>().scoreText.enabled, "a score that ranks nowhere is told");
        yield return Tap(Find<TPTitleScreen>().stageButton.picture);
        yield return Until(() => TPGameState.playing, 1, "AGAIN begins a new game");
        Check.Equal(TPGameMode.Hard, TPFrontEndMenu.gameMode, "its difficulty");
        Check.Equal(TPWeapon.Twin, TPGameState.weaponLevel, "its first weapon");
    }

    public IEnumerator TheTitleCardLeavesInASparkle()
    {
        yield return QuietGame(TPGameMode.Normal);
        ParticleEmitter sparkle = Find<TPGuiEffect>().sparkleEmitter;
        Check.True(sparkle != null && sparkle.particles.Length > 0 && !sparkle.emit, "the last sparks are in the air");
        yield return Until(() => Hud.noticeText.enabled, 2, "he is told the keys");
        Check.Equal("NoticeOpening", Hud.noticeText.texture.name);
        Check.Equal("StageMusic", Music());
        yield return Until(() => Hud.noticeText.texture.name == "NoticeAdvice", 7, "he is told what to do");
    }

    public IEnumerator AFingerThatStraysOntoTheOtherPadLetsGoOfBoth()
    {
        yield return QuietGame(TPGameMode.Normal);
        Press(3, 240, 200);
        moveThumb.Push(Vector3.right);
        yield return Frames(2);
        Move(1, CentreOf(Hud.firePad.zone).x, CentreOf(Hud.firePad.zone).y);
        yield return Frames(2);
        moveThumb.Lift();
        yield return Frames(2);
        Check.False(TPGameState.padAActive || TPGameState.padBActive, "a pad is held");
    }
}

using System;
using System.Collections;
using System.Collections.Generic;
using VexilEngine;

public class FrontEndTests : MenuTest
{
    public IEnumerator TouchesAloneLeadFromTheSplashThroughTwoSittingsAndBack()
    {
        yield return Seconds(1);
        TestHost.MoveCursor(100, 100);
        yield return Seconds(0.5f);
        Check.Equal(TPPictures.Plain, Find<TPFadeTransition>().screenPicture.color, "the splash, moved over");
        Photograph("splash");
        yield return MainPage();
        yield return Choose(Menu.playButton, "play-page");
        Check.True(Menu.continueButton.picture.color.a < Menu.newGameButton.picture.color.a, "CONTINUE is dimmed");
        Check.True(Menu.hint.enabled, "a newcomer is pointed to the lessons");
        yield return Choose(Menu.continueButton);
        Check.Equal(TPLevels.FrontEnd, Application.loadedLevelName, "the level, with nothing to continue");
        yield return Choose(Menu.newGameButton, "mode-page");
        Check.False(Menu.hint.enabled, "the hint stays");
        yield return Choose(Menu.modeButtons[1], "waiting");
        float start = Time.time;
        yield return Level(TPLevels.Stage);
        Check.Near(2, Time.time - start, 0.2f, "time to read the waiting picture");
        yield return Seconds(1);
        Photograph("title-card");
        yield return Tap(Find<TPGuiEffect>().card);
        yield return Seconds(3);

        TPGameState.score = 1234;
        yield return Tap(Hud.pauseButton);
        yield return Frames(30);
        Photograph("pause");
        yield return Tap(Find<TPOptionsMenu>().saveQuitButton.picture);
        yield return MainPage();
        yield return Choose(Menu.playButton);
        yield return Choose(Menu.continueButton);
        yield return Level(TPLevels.Stage);
        yield return Frames(10);
        Photograph("countdown");
        yield return Until(() => !TPGameState.resuming, 5, "play goes on");
        Check.Equal(TPGameMode.Normal, TPFrontEndMenu.gameMode, "the difficulty");
        Check.Equal("1234", Hud.scoreText.text, "the score");

        TPGameState.lives = 1;
        Place(TPStageDirector.mites, Hero.position + Ahead(15));
        yield return Until(() => !TPGameState.playing, 3, "the game ends");
        yield return Seconds(1);
        Photograph("game-over");
        yield return Until(() => Find<TPRecordPanel>().marker.enabled, 12, "the record is stamped");
        yield return Seconds(1.5f);
        Photograph("results");
        yield return Tap(Find<TPTitleScreen>().frontEndButton.picture);
        yield return MainPage();
        Check.True(!TPGameState.HasSuspendedGame, "the finished game cannot be continued");
        Check.Equal("1234", Menu.recordTable.rowTexts[0].text, "the best record");
        Check.Equal("-", Menu.recordTable.rowTexts[1].text, "a place that nobody has taken");
    }

    public IEnumerator AButtonSweepsInByEvenStepsAndJumpsTheRest()
    {
        yield return Level(TPLevels.FrontEnd);
        var places = new List<float>();
        for (int frame = 0; frame < 30; frame++)
        {
            if (!places.Contains(Menu.playButton.picture.pixelInset.x))
                places.Add(Menu.playButton.picture.pixelInset.x);
            yield return null;
        }
        Check.Equal("-280 -190 -100 -10 80 170 260 316", string.Join(" ", places), "the play button's way");
    }

    public IEnumerator OptionsAreStoredAndTheSliderStaysInRange()
    {
        yield return MainPage();
        Photograph("main-page");
        yield return Choose(Menu.optionsButton, "options-page");
        // All but the touch pads start with their first value.
        Func<string> values = () =>
            string.Join(" ", Array.ConvertAll(Menu.settings.Toggles, toggle => toggle.second.enabled ? "2" : "1"));
        Check.Equal("1 2 1 1 1", values(), "the values at first");
        foreach (TPToggle toggle in Menu.settings.Toggles)
            yield return Tap(toggle.first);
        Check.Equal("2 1 2 2 2", values(), "the values after a tap on each");
        Check.True(Menu.guideExtraA.enabled && !Menu.optionAPreview.enabled && !Menu.optionBPreview.enabled,
                   "the page shows the pads and no markers");
        yield return Tap(Menu.settings.optionB.second);

        foreach (var stop in new[] { new Vector2(460, 1), new Vector2(202, 0), new Vector2(290, 3f / 9) })
        {
            Press(0, stop.x, 160);
            yield return Frames(2);
            Check.True(Menu.settings.slider.levelBubble.pixelInset.xMax <= 480, "the badge is on the screen");
            Release(0);
            yield return Frames(2);
            Check.Near(stop.y, TPGameState.volume, 1e-6f, "the volume at x = " + stop.x);
            Check.False(Menu.settings.slider.levelBubble.enabled, "the badge stays behind");
            Check.Equal(406f, Menu.settings.slider.levelPicture.pixelInset.x, "the place of its number");
        }

        Menu.gameObject.SendMessage("OnApplicationQuit");
        Check.Near(3f / 9, PlayerPrefs.GetFloat(TPSaveKeys.Volume), 1e-6f, "the volume if he closes the window now");
        PlayerPrefs.SetFloat(TPSaveKeys.Volume, 1);
        Check.True(Menu.optionBPreview.enabled, "the page shows a marker");
        yield return Choose(Menu.optionsOkButton);
        Check.False(Menu.optionBPreview.enabled, "the marker stays in the menu");
        TPGameState.volume = 0.5f;  // As in a new process.
        Application.LoadLevel(TPLevels.FrontEnd);
        yield return Frames(3);
        Check.Near(3f / 9, TPGameState.volume, 1e-6f, "the volume after a new start");
        Check.Equal("2 1 2 1 2", values(), "the values after a new start");
    }

    public IEnumerator TheLamplighterTurnsBackWhenTheOptionsAreClosedAtOnce()
    {
        yield return MainPage();
        Transform lamplighter = Menu.animatedActor.transform;
        Vector3 home = lamplighter.position;
        yield return Tap(Menu.optionsButton.picture);
        yield return Until(() => Menu.optionsOkButton.picture.pixelInset.x == 190, 2, "the OK button is there");
        Check.True(Menu.animatedActor.enabled, "he is still on his way");
        yield return Choose(Menu.optionsOkButton);
        Check.Near(home, lamplighter.position, 0.01f, "his place");
    }

    public IEnumerator TheMenuShowsWhatLiesOnALayerOfItsOwn()
    {
        yield return MainPage();
        GameObject toy = GameObject.CreatePrimitive(PrimitiveType.Cube);
        toy.layer = 22;
        toy.transform.position = new Vector3(-20, 24, 40);
        var watcher = toy.AddComponent<VisibilityWatcher>();
        yield return Frames(2);
        Check.True(watcher.seen, "the toy is drawn");
    }

    public IEnumerator EveryWayBackFindsTheMenuAsItOpened()
    {
        yield return MainPage();
        Vector3 view = Camera.main.transform.forward;
        Color ground = GroundColour;
        foreach (Func<IEnumerator> visit in new Func<IEnumerator>[] { SaveAndQuit, LoseTheBeacon, LeaveTheLessons })
        {
            // As a visit to the options leaves it.
            TPFrontEndMenu.cameraTurn = TPCameraTurn.FromOptions;
            yield return StartCoroutine(visit());
            yield return MainPage();
            Check.Near(view, Camera.main.transform.forward, 0.01f, "the view after " + visit.Method.Name);
            Check.Near(26, Camera.main.fieldOfView, 0.01f, "the zoom after " + visit.Method.Name);
            Check.Near(ground.r, GroundColour.r, 0, "the ground's tint after " + visit.Method.Name);
        }
    }

    public IEnumerator ASwipeBringsTheNextCardAndItsRecords()
    {
        foreach (TPGameMode mode in new[] { TPGameMode.Easy, TPGameMode.Normal, TPGameMode.Hard })
            TPRecordTable.Save(mode, Array.ConvertAll(new[] { 9, 8, 7, 6, 5, 4, 3, 2, 1 }, n => n * 1105 * (int)mode));
        yield return MainPage();
        yield return Choose(Menu.recordsButton, "records-page");
        float rowY = Menu.recordTable.rowPictures[0].pixelInset.y;

        // Down brings the card above, and too short a swipe brings none.
        foreach (var swipe in new[] { new Vector2(2, 2), new Vector2(-3, 1), new Vector2(-30, 3), new Vector2(30, 1) })
        {
            Press(0, 100, 210);
            yield return Frames(2);
            Move(0, 100, 210 + swipe.x);
            yield return Frames(2);
            Release(0);
            yield return Seconds(2.5f);
            string best = (9945 * (int)swipe.y).ToString();
            Check.Equal(best, Menu.recordTable.rowTexts[0].text, "after a swipe of " + swipe.x);
            Check.Near(rowY, Menu.recordTable.rowPictures[0].pixelInset.y, 0.01f, "the row's place");
        }

        // Of the card behind, only an edge is seen.
        Rect front = Menu.recordCards[0].picture.pixelInset;
        Rect other = Menu.recordCards[2].picture.pixelInset;
        Press(0, other.x + other.width / 2, other.y > front.y ? other.yMax - 4 : other.yMin + 4);
        yield return Frames(2);
        Release(0);
        yield return Seconds(2.5f);
        Check.Equal("29835", Menu.recordTable.rowTexts[0].text, "after a click on another card");

        yield return Choose(Menu.recordsBackButton);
        yield return Choose(Menu.infoButton, "info-page");
        yield return Choose(Menu.linkButton, "link-popup");
        yield return Choose(Menu.popupCancelButton);
        yield return Choose(Menu.infoPanel);
        yield return Choose(Menu.playButton);
        Check.Near(204, Menu.newGameButton.picture.pixelInset.x, 0, "the menu still works");
    }

    public IEnumerator TheRecordsPageOpensOnADifficultyThatHasScores()
    {
        var places = new List<Rect>();
        foreach (TPGameMode mode in new[] { TPGameMode.Hard, TPGameMode.Easy, TPGameMode.Normal })
        {
            var records = new int[TPRecordTable.RowCount];
            records[0] = 100 * (int)mode;
            TPRecordTable.Save(mode, records);
            Application.LoadLevel(TPLevels.FrontEnd);
            yield return Frames(3);
            Check.Equal(records[0].ToString(), Menu.recordTable.rowTexts[0].text, "the best score");
            places.Add(Menu.recordCards[mode - TPGameMode.Easy].picture.pixelInset);
        }
        Check.True(places[0] == places[2] && places[1] == places[2], "its card stands in front");
    }

    public IEnumerator TheLinkOpensTheManualAndTheDashboardButtonTheDashboard()
    {
        yield return MainPage();
        yield return Choose(Menu.infoButton);
        foreach (TPButton answer in new[] { Menu.popupCancelButton, Menu.popupOpenButton })
        {
            Check.Equal("", TestHost.OpenedAddress(), "what the browser was asked for");
            yield return Choose(Menu.linkButton);
            yield return Choose(answer);
        }
        string address = TestHost.OpenedAddress();
        Check.True(address.StartsWith("file:///") && address.EndsWith("/Data/manual.html"), address + " is the manual");

        yield return Choose(Menu.infoPanel);
        yield return Tap(Menu.dashboardButton.picture);
        // The dashboard stops the game, so the frame that asks for it is the last.
        for (int frame = 0; PlayerPrefs.GetString("PLCommand") != "LaunchDashboard|0"; frame++)
        {
            Check.True(frame < 30, "the service is asked for its dashboard");
            yield return TPWait.EndOfFrame;
        }
    }

    static Color GroundColour => TPScene.Find<MeshRenderer>("Ground0").material.color;

    IEnumerator SaveAndQuit()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Tap(Hud.pauseButton);
        yield return Frames(26);
        yield return Tap(Find<TPOptionsMenu>().saveQuitButton.picture);
    }

    IEnumerator LoseTheBeacon()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGameState.gauge = 0;
        Find<TPGameState>().UpdateGaugeTint();
        TPPlayer.instance.EndGameByGauge();
        yield return Seconds(1);
        yield return Tap(Find<TPTitleScreen>().frontEndButton.picture);
    }

    IEnumerator LeaveTheLessons()
    {
        yield return OpenTutorial();
        var lessons = Find<TPInGameMenu>();
        yield return Tap(lessons.menuButton.picture);
        yield return Frames(20);
        yield return Tap(lessons.exitButton.picture);
    }
}

public class VisibilityWatcher : MonoBehaviour
{
    public bool seen;

    void OnBecameVisible() => seen = true;
}

using System;
using System.Collections;
using VexilEngine;

public class LessonTests : MenuTest
{
    static TPInGameMenu Lessons => Find<TPInGameMenu>();

    static bool IsDone => Lessons.nextButton.picture.enabled;

    public IEnumerator AllFourCanBeFinishedByTouchAndLeaveASuspendedGameAlone()
    {
        yield return QuietGame(TPGameMode.Hard);
        TPGameState.score = 777;
        TPGameState.SaveSuspendedGame();
        Application.LoadLevel(TPLevels.FrontEnd);
        yield return MainPage();
        yield return Choose(Menu.playButton);
        yield return Choose(Menu.tutorialButton);
        yield return Frames(15);

        Func<IEnumerator>[] plays = { CollectHearts, ShootDrones, BreakTheSpire, () => GoShopping(25) };
        string[] cards = { "MessageMove", "MessageTwin", "MessageSpire", "MessageCogs" };
        for (int lesson = 0; lesson < plays.Length; lesson++)
        {
            if (lesson > 0)
            {
                yield return Tap(Lessons.menuButton.picture);
                yield return Frames(20);
                Check.True(Array.TrueForAll(Lessons.lessonItems, item => item.picture.texture == item.normal),
                           "the lesson that was left still looks pressed");
                yield return Tap(Lessons.lessonItems[lesson].picture);
                yield return Frames(6);
                Photograph("lesson-menu");
            }
            yield return Click(Lessons.goButton.picture);
            yield return Until(() => Lessons.lessonPages[lesson].enabled, 2, "the lesson starts");
            Check.Equal(TPWeapon.Twin, TPGameState.weaponLevel, "his weapon");
            yield return Seconds(1);
            Photograph("lesson-" + (lesson + 1));
            Check.Equal(cards[lesson], Lessons.messagePanel.texture.name, "the card");
            Check.Equal("TutorialMusic", Music());
            Check.False(Lessons.messagePanel.HitTest(CentreOf(Hud.modeCycleButton)), "the card hides the button");

            Coroutine play = StartCoroutine(plays[lesson]());
            yield return Until(() => IsDone, 150, "lesson " + (lesson + 1) + " is done");
            yield return play;
            if (lesson == 0)
                Check.Near(Vector3.zero, WayToNearest(Find<TPInGamePage1>().lessonItemsToCollect), 0, "a heart is left");
            Check.Equal(3, TPGameState.lives, "lives");
            moveThumb.Lift();
            fireThumb.Lift();
            yield return Frames(6);
            yield return Click(Lessons.nextButton.picture);
            yield return Frames(30);
        }

        yield return Tap(Lessons.exitButton.picture);
        yield return MainPage();
        Check.True(TPGameState.HasSuspendedGame, "the suspended game is still there");
        Check.Equal(777, PlayerPrefs.GetInt(TPSaveKeys.SavedScore), "its score");
    }

    public IEnumerator ALessonCanBeLeftAtAnyMomentAndStartedAgain()
    {
        yield return OpenTutorial();
        Func<IEnumerator>[] plays = { CollectHearts, ShootDrones, BreakTheSpire, () => GoShopping(0) };
        TPGameState.markerMode = TPOption.Off;
        // The lesson, and the seconds for which it is played.
        foreach (var visit in new[] { new Vector2(3, 29), new Vector2(1, 3), new Vector2(2, 7), new Vector2(0, 1),
                                      new Vector2(3, 1), new Vector2(2, 1) })
        {
            yield return StartCoroutine(Choose((int)visit.x));
            Check.Equal(TPCounterMode.OnFoot, TPGameState.counterMode, "what the hero steers");
            Check.Near(Vector3.zero, Hero.position, 1, "his place");
            Check.Equal(0, TPGameState.activeTurrets, "turrets");
            Check.True(visit.x == 2 || TPGameState.markerMode == TPOption.Off, "the spires' lesson keeps its markers");
            Check.False(Hud.markerButton.picture.enabled, "the shop's button shows");
            StartCoroutine(nameof(Play), plays[(int)visit.x]());
            yield return Seconds(visit.y);
            Check.True(visit.y != 3 || Lessons.messagePanel.enabled, "there is time to read the card");
            StopCoroutine(nameof(Play));
            TPDeviceSettings.persistentObject.gameObject.SendMessage("OnApplicationFocus", false);
            Check.False(TPGameState.paused, "turning to another window opens the pause panel of a game");
        }

        yield return StartCoroutine(Choose(2));
        yield return StartCoroutine(BreakTheSpire());
    }

    public IEnumerator TheHeroComesToRestWhenALessonTakesHisControlsAway()
    {
        yield return OpenTutorial();
        Func<string, bool> plays = clip => TestHost.IsPlaying(TPPlayer.instance.heroAnimation, clip);
        yield return StartCoroutine(Choose(2));
        moveThumb.Push(Vector3.left);
        yield return Until(() => plays(TPClips.Run), 1, "he runs");
        Find<TPInGamePage3>().TargetDefeated();
        yield return Until(() => plays(TPClips.Idle), 0.2f, "he rests at the end of the lesson");

        fireThumb.Push(Vector3.left);
        yield return Until(() => !plays(TPClips.Idle), 1, "he aims");
        fireThumb.Lift();
        yield return Until(() => plays(TPClips.Idle), 0.2f, "he rests after a last shot");

        fireThumb.Push(Vector3.left);
        yield return Until(() => !plays(TPClips.Idle), 1, "he aims again");
        yield return Tap(Lessons.menuButton.picture);
        Check.True(plays(TPClips.Idle), "he rests behind the menu");
    }

    public IEnumerator ACountdownThawsTheFirstLessonAndClosingTheMenuOffersItAfresh()
    {
        ExpectLog("The tutorial is ready");
        yield return OpenTutorial();
        yield return StartCoroutine(Choose(0));
        TPInGameMenu.ShowMessage(TPLessonMessage.Move, 1);
        yield return Seconds(0.8f);
        TPInGameMenu.ShowMessage(TPLessonMessage.Twin, 1);
        yield return Seconds(1.1f);
        Check.True(Lessons.messagePanel.enabled, "a card goes at the time of the one before");
        yield return Until(() => !Lessons.messagePanel.enabled, 1, "the card goes");
        Find<TPInGamePage4>().ShowFinish();
        Check.False(IsDone || Lessons.exitButton.picture.enabled, "the last lesson's end is offered");
        yield return StartCoroutine(CollectHearts());
        moveThumb.Lift();
        yield return Frames(6);
        yield return Tap(Lessons.nextButton.picture);
        yield return Until(() => Time.deltaTime == 0, 1, "play freezes");
        int start = Time.frameCount;
        yield return Find<TPInGamePage1>().Countdown();
        Check.Near(60, Time.frameCount - start, 3, "frames of the countdown");
        yield return Until(() => Time.deltaTime > 0, 0.1f, "play goes on");

        yield return Tap(Lessons.menuButton.picture);
        yield return Frames(20);
        yield return Tap(Lessons.menuButton.picture);
        yield return Until(() => Lessons.goButton.picture.enabled, 4, "the lesson is offered");
        Check.False(TPGameState.paused || Lessons.lessonPages[0].enabled, "it goes on by itself");
    }

    /// The way from the hero to the nearest of them that is in the field; zero without one.
    static Vector3 WayToNearest(Behaviour[] things)
    {
        Vector3 best = Vector3.zero;
        foreach (Behaviour thing in things)
        {
            Vector3 way = thing.transform.position - Hero.position;
            if (thing.enabled && Mathf.Abs(way.y) < 30 && (best.magnitude == 0 || way.magnitude < best.magnitude))
                best = way;
        }
        return best;
    }

    static void Steer(Thumb thumb, Vector3 way)
    {
        if (way.magnitude == 0)
            thumb.Lift();
        else
            thumb.Push(way);
    }

    /// Opens the menu, whatever is going on, and starts a lesson from it.
    IEnumerator Choose(int lesson)
    {
        moveThumb.Lift();
        fireThumb.Lift();
        yield return Tap(Lessons.menuButton.picture);
        yield return Frames(20);
        yield return Tap(Lessons.lessonItems[lesson].picture);
        yield return Tap(Lessons.goButton.picture);
        yield return Until(() => Lessons.lessonPages[lesson].enabled, 2, "the lesson starts");
    }

    /// Lets a way of playing be stopped by name.
    IEnumerator Play(IEnumerator play)
    {
        while (play.MoveNext())
            yield return play.Current;
    }

    IEnumerator CollectHearts()
    {
        while (!IsDone)
        {
            Check.False(TPHud.NoticeShowing, "a notice scolds him");
            Steer(moveThumb, WayToNearest(Find<TPInGamePage1>().lessonItemsToCollect));
            yield return null;
        }
    }

    IEnumerator ShootDrones()
    {
        var page = Find<TPInGamePage2>();
        while (!IsDone)
        {
            Vector3 way = WayToNearest(page.enemies);
            Steer(fireThumb, TPGameState.playerProp.enabled ? way : Vector3.zero);
            GUITexture item = Array.Find(new[] { Hud.itemSlotB, Hud.itemButtonA }, button => CentreOf(button).y < 320);
            if (item != null && way.magnitude > 0)
            {
                yield return Tap(item);
                yield return Seconds(2);
            }
            yield return null;
        }
    }

    IEnumerator BreakTheSpire()
    {
        while (!IsDone)
        {
            Vector3 way = WayToNearest(new Behaviour[] { Find<TPInGamePage3>().target });
            Steer(moveThumb, way.magnitude > 70 ? way : Vector3.zero);
            Steer(fireThumb, way);
            yield return null;
        }
    }

    /// He lets the skimmer wait for some seconds.
    IEnumerator GoShopping(float delay)
    {
        var page = Find<TPInGamePage4>();
        var shop = (TPPopupWindow)Hud.shop;
        foreach (GUITexture offer in new[] { shop.turretButton, shop.skimmerButton, shop.walkerButton })
        {
            while (!Hud.markerButton.picture.enabled)
            {
                Steer(moveThumb, WayToNearest(page.targets));
                yield return null;
            }
            moveThumb.Lift();
            yield return Seconds(1);
            Check.False(TPHud.NoticeShowing && Lessons.messagePanel.enabled, "a notice runs under the card");
            yield return Tap(Hud.markerButton.picture);
            yield return Frames(12);
            Check.False(Lessons.messagePanel.enabled && Lessons.messagePanel.HitTest(new Vector2(100, 250)),
                        "the card lies in the shop");
            yield return Tap(offer);
            Check.True(page.spawning, "the purchase starts the wave");
            yield return Seconds(2);

            // Into the vehicle, if there is one, and stay in it until the step ends.
            TPCounterItem vehicle = TPGameState.counterItemA;
            if (offer == shop.walkerButton)
                vehicle = TPGameState.counterItemB;
            if (offer != shop.turretButton)
            {
                if (offer == shop.skimmerButton)
                    yield return Throughout(() => vehicle.Available, delay, "it waits for him");
                moveThumb.Push(vehicle.transform.position - Hero.position);
                yield return Until(() => TPGameState.counterEngaged, 3, "the hero boards");
                moveThumb.Lift();
                yield return Until(() => !TPGameState.counterEngaged, 30, "the step ends");
                Check.Equal(TPCounterMode.OnFoot, TPGameState.counterMode, "what the hero steers");
                Check.Equal("TutorialMusic", Music());
            }
        }
    }
}

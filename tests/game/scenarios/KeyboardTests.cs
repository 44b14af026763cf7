using System.Collections;
using VexilEngine;

/// The game's own key map.
public class KeyboardTests : MenuTest
{
    /// What a player may still be hammering on when a screen comes up.
    static readonly string[] PlayKeys = { "W", "A", "S", "D", "Q", "E", "R", "Space" };
    static readonly string[] ShopKeys = { "1", "2", "3", "F" };

    public IEnumerator KeysWorkTheControlsInBothLayouts()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Type("W", "Left");
        Check.Near(Vector3.forward, TPGameState.padADirection, 0.01f, "the move pad");
        Check.Near(Vector3.left, TPGameState.padBDirection, 0.01f, "the fire pad");
        yield return Type("E", "R", "Q");
        Check.Equal("Spread 2 2", $"{TPGameState.weaponLevel} {TPGameState.itemACount} {TPGameState.itemBCount}");
        Check.Equal("Weapon2", Hud.modeCycleButton.texture.name, "its picture");

        TPGameState.modeSelectStyle = TPControlLayout.ThreeButtons;
        foreach (TPWeapon weapon in new[] { TPWeapon.Lob, TPWeapon.Twin, TPWeapon.Spread })
        {
            yield return Type(((int)weapon).ToString(), "Q");
            Check.Equal(weapon, TPGameState.weaponLevel);
        }
    }

    public IEnumerator TheMouseAimsAtWhatIsUnderItsCursorInEveryCorner()
    {
        yield return QuietGame(TPGameMode.Normal);
        foreach (Vector3 place in new[] { Vector3.zero, new Vector3(575, 0, 575), new Vector3(-575, 0, -555) })
        {
            if (place.x < 0)
                yield return Board(TPOffer.Walker);
            TPStageDirector.target.position = place;
            yield return Frames(2);
            foreach (Vector3 way in new[] { Vector3.left, Vector3.right, Vector3.forward, -Vector3.forward })
            {
                Vector3 victim = place + way * 35 + Vector3.up * 8;
                Vector3 cursor = TPCameraZoom.viewCamera.WorldToScreenPoint(victim);
                TestHost.SetMouseButton(way.x > 0, cursor.x, cursor.y, true);
                yield return Frames(3);
                Check.True(TPGameState.padBActive, "he aims");
                Check.Near(way, TPGameState.padBDirection, 0.04f, $"from {place.x}, {place.z}");
                TestHost.SetMouseButton(way.x > 0, cursor.x, cursor.y, false);
                yield return Frames(2);
            }
        }
    }

    public IEnumerator TheMouseGoesOnAimingWhereItsCursorLeavesTheWindow()
    {
        yield return QuietGame(TPGameMode.Normal);
        foreach (Vector3 way in new[] { Vector3.left, Vector3.right, Vector3.forward, -Vector3.forward })
        {
            TestHost.SetMouseButton(false, 240 + way.x * 300, 160 + way.z * 300, true);
            yield return Frames(3);
            Check.True(TPGameState.padBActive, "he aims");
            Check.Near(way, TPGameState.padBDirection, 0.2f, "his aim");
            TestHost.SetMouseButton(false, 240, 160, false);
            yield return Frames(2);
        }
    }

    public IEnumerator AClickFiresUnlessItIsOnAButton()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Click(Hud.itemButtonA);
        Check.True(TPHud.itemABusy, "the dome is thrown");
        yield return Click(Hud.modeCycleButton);
        Check.Equal(TPWeapon.Spread, TPGameState.weaponLevel);

        // Also where thumbs have their pads, and on a notice.
        TPHud.StartNotice(TPNotice.Advice, 9);
        yield return Seconds(1);
        foreach (Vector2 point in new[] { new Vector2(60, 50), new Vector2(420, 50), new Vector2(200, 280) })
        {
            TestHost.SetMouseButton(true, point.x, point.y, true);
            yield return Frames(3);
            Check.True(TPGameState.padBActive && !TPGameState.padAActive, "he fires and stands");
            TestHost.SetMouseButton(true, point.x, point.y, false);
            yield return Frames(2);
            Check.False(TPGameState.padBActive, "he fires on");
        }

        yield return Board(TPOffer.Skimmer);
        TestHost.SetMouseButton(true, 200, 200, true);
        yield return Until(() => TPCounterItemA.boostActive, 0.2f, "the boost starts");
    }

    public IEnumerator ArrowKeysAndTheCursorLightWhatEnterPresses()
    {
        yield return MainPage();
        Check.Equal("Play", Lit);
        yield return Type("Down", "Down", "Up");
        Check.Equal("Records", Lit);
        Vector2 options = CentreOf(Menu.optionsButton.picture);
        TestHost.MoveCursor(options.x, options.y);
        yield return Frames(2);
        Check.Equal("Options", Lit);
        TestHost.MoveCursor(5, 5);
        yield return Press("Return", Menu.optionsOkButton);

        TPGameState.volume = 1;
        yield return Type("Up", "Left", "Left");
        Check.Equal("VolumeTrack", Lit);
        Check.Near(7 / 9f, TPGameState.volume, 0.001f, "the volume");
        yield return Type("Up", "Return");
        Check.Equal("CreatureMarkersOff", Lit);
        yield return Type("Return", "Down", "Down");
        Check.Equal("Ok", Lit);
        yield return Press("Return", Menu.playButton);

        yield return Choose(Menu.recordsButton);
        yield return Type("Down");
        yield return Seconds(2);
        Check.Near(184, Menu.recordCards[2].picture.pixelInset.y, 0.01f, "the front card's place");
    }

    public IEnumerator APauseAndTheShopEndABoost()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        TPGameState.dropCount = 1;
        TPHud.ShowMarker();
        foreach (string key in new[] { "Escape", "F" })
        {
            SetKey("Space", true);
            yield return Until(() => TPCounterItemA.boostActive, 0.2f, "the boost starts");
            yield return Type(key);
            Check.True(TPGameState.paused, key + " stops the game");
            SetKey("Space", false);
            yield return Frames(26);
            yield return Type(key);
            yield return Until(() => !TPGameState.paused, 3, "play goes on");
            Check.False(TPCounterItemA.boostActive, "the boost is on after " + key);
        }
    }

    public IEnumerator TheKeysOfPlayDoNothingInTheShopThePauseAndTheResults()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGameState.dropCount = 8;
        TPHud.ShowMarker();
        yield return Type("Space");
        Check.False(Hud.shop.enabled, "a boost opens the shop, whose button is still large");
        yield return Type("F");
        yield return Type(PlayKeys);
        Check.Equal(8, TPGameState.dropCount, "cogs");
        yield return Type("1", "F", "2");
        Check.Equal(4, TPGameState.dropCount, "cogs, after a turret and a skimmer");

        // One that fires, where the panel will have its volume.
        Press(3, 205, Find<TPOptionsMenu>().settings.slider.track.picture.pixelInset.y + 10);
        yield return Type("Escape");
        yield return Frames(26);
        Release(3);
        yield return Type(PlayKeys);
        yield return Type(ShopKeys);
        Check.True(Find<TPOptionsMenu>().enabled && TPGameState.volume == 0.5f, "the pause panel is as it was");
        // The panel closes with a setting lit, and opens with the button that plays on.
        yield return Type("Up", "Escape");
        yield return Until(() => !TPGameState.paused, 3, "play goes on");
        yield return Type("Escape");
        yield return Frames(26);
        yield return Type("Return");
        yield return Until(() => !TPGameState.paused, 3, "play goes on");

        TPPlayer.instance.EndGameByGauge();
        yield return Type(PlayKeys);
        yield return Type(ShopKeys);
        Check.True(Application.loadedLevelName == TPLevels.Stage && !TPGameState.playing, "the results still show");
        yield return Type("Return");
        yield return Until(() => TPGameState.playing, 1, "another game starts");
    }

    public IEnumerator EnterPressesTheGoldButtonEscGoesBackAndNoOtherKeyDoesAnything()
    {
        yield return MainPage();
        TPFrontEndMenu menu = Menu;
        yield return StaysOn(menu.playButton);
        yield return Press("Return", menu.newGameButton);
        yield return Press("Escape", menu.playButton);
        yield return Press("Return", menu.newGameButton);
        yield return Press("Return", menu.modeButtons[0]);
        yield return Press("Escape", menu.playButton);

        foreach (string key in new[] { "Return", "Escape" })
        {
            yield return Choose(menu.optionsButton);
            yield return StaysOn(menu.optionsOkButton);
            yield return Press(key, menu.playButton);
        }
        Check.Equal(0.5f, TPGameState.volume, "the volume");

        yield return Choose(menu.recordsButton);
        yield return StaysOn(menu.recordCards[1]);
        Check.Near(184, menu.recordCards[1].picture.pixelInset.y, 0.01f, "the front card's place");
        yield return Press("Escape", menu.playButton);

        yield return Choose(menu.infoButton);
        yield return Choose(menu.linkButton);
        yield return StaysOn(menu.popupCancelButton);
        yield return Press("Escape", menu.linkButton);
        Check.False(menu.popupPanel.enabled, "the question still shows");
        yield return Press("Escape", menu.playButton);
    }

    public IEnumerator KeysAloneLeadThroughTheLessonsAndOutOfThemAndOutOfAGame()
    {
        yield return OpenTutorial();
        TPInGameMenu lessons = Find<TPInGameMenu>();
        yield return Type("Escape");
        yield return Frames(20);
        yield return Type("3", "Return");
        yield return Until(() => lessons.lessonPages[2].enabled, 2, "the third lesson starts");
        yield return Type("E");
        Check.False(TPHud.itemABusy, "a dome that the lesson hides is thrown");
        yield return Type("Escape");
        yield return Frames(20);
        yield return Type("M");
        yield return MainPage();
        yield return Press("Return", Menu.newGameButton);
        Check.False(Menu.hint.enabled, "who has been to the lessons is still sent to them");

        yield return QuietGame(TPGameMode.Normal);
        yield return Type("Escape");
        yield return Frames(26);
        yield return Type("M");
        yield return MainPage();
        yield return Press("Return", Menu.continueButton);
        Check.Equal("ContinueFirst", Menu.continueButton.picture.texture.name, "the gold button");
        yield return Type("Return");
        yield return Until(() => TPGameState.resuming, 2, "whoever hurries through the menu goes on with the kept game");
    }

    /// The picture of the button that is lit.
    static string Lit => Find<TPMenuKeys>().shine.enabled ? Find<TPMenuKeys>().shine.texture.name : "";

    /// Presses a key that must lead to the page with this button.
    Coroutine Press(string key, TPButton button) => StartCoroutine(PressAndWait(key, button));

    IEnumerator PressAndWait(string key, TPButton button)
    {
        yield return Type(key);
        yield return Seconds(2);
        yield return StaysOn(button);
    }

    /// Hammers all the keys of play at once, which no page may notice.
    Coroutine StaysOn(TPButton button) => StartCoroutine(Hammer(button.picture));

    IEnumerator Hammer(GUITexture picture)
    {
        foreach (bool down in new[] { true, false })
        {
            foreach (string key in PlayKeys)
                SetKey(key, down);
            foreach (string key in ShopKeys)
                SetKey(key, down);
            yield return Frames(3);
        }
        yield return Seconds(1);
        Check.True(picture.enabled && new Rect(0, 0, 480, 320).Contains(CentreOf(picture)), picture.name + " shows");
    }

    Coroutine Type(params string[] keys) => StartCoroutine(PressInTurn(keys));

    IEnumerator PressInTurn(string[] keys)
    {
        foreach (string key in keys)
        {
            SetKey(key, true);
            yield return Frames(3);
            SetKey(key, false);
            yield return Frames(10);
        }
    }
}

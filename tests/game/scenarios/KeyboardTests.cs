using System.Collections;
using VexilEngine;

/// The game's own key map.
public class KeyboardTests : MenuTest
{
    /// What a player may still be hammering on when a screen comes up.
    static readonly string[] PlayKeys = { "W", "A", "S", "D", "Up", "Left", "Down", "Right", "Q", "E", "R", "Space" };

    public IEnumerator KeysWorkTheControlsInBothLayouts()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Type("W", "Left");
        Check.Near(Vector3.forward, TPGameState.padADirection, 0.01f, "the move pad");
        Check.Near(Vector3.left, TPGameState.padBDirection, 0.01f, "the fire pad");
        yield return Type("Q", "E", "R");
        Check.Equal("Spread 2 2", $"{TPGameState.weaponLevel} {TPGameState.itemACount} {TPGameState.itemBCount}");

        TPGameState.modeSelectStyle = TPControlLayout.ThreeButtons;
        foreach (TPWeapon weapon in new[] { TPWeapon.Lob, TPWeapon.Twin, TPWeapon.Spread })
        {
            yield return Type(((int)weapon).ToString(), "Q");
            Check.Equal(weapon, TPGameState.weaponLevel);
        }
    }

    public IEnumerator APauseEndsABoost()
    {
        yield return QuietGame(TPGameMode.Normal);
        yield return Board(TPOffer.Skimmer);
        TestHost.SetKey("Space", true);
        yield return Until(() => TPCounterItemA.boostActive, 0.2f, "the boost starts");
        yield return Type("Escape");
        TestHost.SetKey("Space", false);
        yield return Frames(26);
        yield return Type("Escape");
        yield return Until(() => !TPGameState.paused, 3, "play goes on");
        Check.False(TPCounterItemA.boostActive, "the boost is on");
    }

    public IEnumerator TheKeysOfPlayDoNothingInTheShopThePauseAndTheResults()
    {
        yield return QuietGame(TPGameMode.Normal);
        TPGameState.dropCount = 8;
        TPHud.ShowMarker();
        yield return Type("F");
        yield return Type(PlayKeys);
        Check.Equal(8, TPGameState.dropCount, "cogs");
        yield return Type("1", "F", "2");
        Check.Equal(4, TPGameState.dropCount, "cogs, after a turret and a skimmer");

        yield return Type("Escape");
        yield return Frames(26);
        yield return Type(PlayKeys);
        Check.True(Find<TPOptionsMenu>().enabled && TPGameState.volume == 0.5f, "the pause panel is as it was");
        yield return Type("Escape");
        yield return Until(() => !TPGameState.paused, 3, "play goes on");

        TPPlayer.instance.EndGameByGauge();
        yield return Type(PlayKeys);
        yield return Type("1", "2", "3", "F");
        Check.True(Application.loadedLevelName == TPLevels.Stage && !TPGameState.playing, "the results still show");
        yield return Type("Return");
        yield return Until(() => TPGameState.playing, 1, "another game starts");
    }

    Coroutine Type(params string[] keys) => StartCoroutine(PressInTurn(keys));

    IEnumerator PressInTurn(string[] keys)
    {
        foreach (string key in keys)
        {
            TestHost.SetKey(key, true);
            yield return Frames(3);
            TestHost.SetKey(key, false);
            yield return Frames(10);
        }
    }
}

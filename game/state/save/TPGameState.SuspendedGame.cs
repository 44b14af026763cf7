using VexilEngine;
using static TPSaveKeys;
using static TPSavedObject;

/// Suspending, clearing and restoring a game. Each class writes its own keys and reads them back when it starts.
public partial class TPGameState
{
    const int NoSuspendedGame = 1;
    const int SuspendedGame = 2;
    const float LongestPhase = 3600;
    const string TurretOn = "On";

    /// The other keys of a suspended game are simply overwritten by the next one.
    static readonly string[] ClearedKeys =
    {
        SavedStage, SavedLives, SavedDigitCount, SavedItemACount, SavedItemBCount, SavedGauge, SavedGameMode,
        SavedScore, SavedGaugeA, SavedGaugeB,
    };

    public static bool HasSuspendedGame => PlayerPrefs.GetInt(SavedGameStatus) == SuspendedGame;

    /// Stores a running game, clears one that has ended, and leaves the store's game alone in the tutorial.
    public static void SaveSuspendedGame()
    {
        savingGame = true;
        TPPlayer.BeginProtection(TPProtection.Suspension);
        if (CanSuspend)
        {
            TPStageProp.SaveState();
            TPPlayer.SaveState();
            TPStageObjects.SaveState();
            TPItemDrops.SaveState();
            SaveGameValues();
            TPStageDirector.SaveState();
            counterItemB.SaveState();
            counterItemA.SaveState();
            TPStageEffect.SaveState();
            TPScoreReporter.SaveFlags();
        }
        else if (!TPInGameMenu.tutorialMode)
        {
            ClearSavedGame();
        }
        TPScoreReporter.SaveState();
    }

    public static void ClearSavedGame()
    {
        PlayerPrefs.SetInt(SavedGameStatus, NoSuspendedGame);
        PlayerPrefs.SetInt(MenuHintDone, 1);
        SaveSettings();

        foreach (string key in ClearedKeys)
            PlayerPrefs.DeleteKey(key);
        Player.Delete(X, Z);
        Walker.Delete(State, X, Z);
        Skimmer.Delete(State, X, Z, RotY);
        Dome.Delete(Active, Value, X, Z);
        TPStageDirector.ClearSavedState();
        TPItemDrops.ClearSavedState();
    }

    static void SaveGameValues()
    {
        Debug.Log("Suspending the game");
        PlayerPrefs.SetInt(SavedGameStatus, SuspendedGame);
        SaveSettings();
        PlayerPrefs.SetInt(SavedGameMode, (int)TPFrontEndMenu.gameMode);
        PlayerPrefs.SetInt(SavedStage, (int)counterMode);
        PlayerPrefs.SetInt(SavedPhase, phase);
        PlayerPrefs.SetFloat(SavedPhaseTime, phaseTime);
        PlayerPrefs.SetInt(SavedWeapon, (int)weaponLevel);
        PlayerPrefs.SetInt(SavedScore, score);
        PlayerPrefs.SetInt(SavedLives, lives);
        int owed = 0;
        TPStageDirector.triggers.ForEachActive(spire => owed += spire.Owed);
        PlayerPrefs.SetFloat(SavedGauge, gauge + owed);
        PlayerPrefs.SetInt(SavedDigitCount, dropCount);
        PlayerPrefs.SetInt(SavedItemACount, itemACount);
        PlayerPrefs.SetInt(SavedItemBCount, itemBCount);
        SaveVehicleGauges();
        SaveTurrets();
    }

    static void RestoreGameValues()
    {
        var mode = (TPGameMode)PlayerPrefs.GetInt(SavedGameMode);
        if (mode >= TPGameMode.Easy && mode <= TPGameMode.Hard)
            TPFrontEndMenu.gameMode = mode;
        var steered = (TPCounterMode)PlayerPrefs.GetInt(SavedStage);
        if (steered >= TPCounterMode.OnFoot && steered <= TPCounterMode.Launcher)
            counterMode = steered;
        counterEngaged = counterMode == TPCounterMode.Walker || counterMode == TPCounterMode.Skimmer;

        phase = ReadInt(SavedPhase, 0, PhaseCount - 1);
        phaseTime = ReadFloat(SavedPhaseTime, 0, LongestPhase);
        weaponLevel = (TPWeapon)ReadInt(SavedWeapon, (int)TPWeapon.Twin, (int)TPWeapon.Lob);
        score = ReadInt(SavedScore, 0, TPSceneSetup.ScoreMax);
        lives = ReadInt(SavedLives, 1, MostLives);
        gauge = ReadInt(SavedGauge, 0, (int)GaugeMax);
        dropCount = ReadInt(SavedDigitCount, 0, MostCogs);
        itemACount = ReadInt(SavedItemACount, 0, MostItems);
        itemBCount = ReadInt(SavedItemBCount, 0, itemBMax);
        RestoreVehicleGauges();
    }

    static void SaveVehicleGauges()
    {
        if (counterMode == TPCounterMode.Walker)
        {
            PlayerPrefs.SetInt(SavedGaugeB, counterB);
            PlayerPrefs.SetInt(SavedGaugeA, beamCharge);
        }
        else if (counterMode == TPCounterMode.Skimmer)
        {
            PlayerPrefs.SetInt(SavedGaugeD, counterA);
            PlayerPrefs.SetFloat(SavedGaugeC, boostCharge);
        }
    }

    static void RestoreVehicleGauges()
    {
        if (counterMode == TPCounterMode.Walker)
        {
            counterB = ReadInt(SavedGaugeB, 1, VehicleGaugeMax);
            beamCharge = ReadInt(SavedGaugeA, 0, VehicleGaugeMax);
        }
        else if (counterMode == TPCounterMode.Skimmer)
        {
            counterA = ReadInt(SavedGaugeD, 1, VehicleGaugeMax);
            boostCharge = ReadFloat(SavedGaugeC, 0, VehicleGaugeMax);
        }
    }

    /// The first is "SavedColliderA".
    static TPSavedObject SavedTurret(int slot) => new TPSavedObject("SavedCollider" + (char)('A' + slot));

    static void SaveTurrets()
    {
        for (int i = 0; i < turrets.Count; i++)
        {
            SavedTurret(i)[TurretOn] = turrets[i].enabled ? 1 : 0;
            if (turrets[i].enabled)
                PlayerPrefs.SetFloat(SavedTurret(i).Key(Value), turrets[i].timeLeft);
        }
    }

    static void RestoreTurrets()
    {
        for (int i = 0; i < turrets.Count; i++)
        {
            if (SavedTurret(i)[TurretOn] != 1)
                continue;
            turrets[i].enabled = true;
            turrets[i].timeLeft = ReadFloat(SavedTurret(i).Key(Value), 0, TPColliderActorB.TurretTime);
        }
    }
}

using System.Collections;
using VexilEngine;
using static TPStageDirector;

/// Keeps the hardest game at its fullest around a hero who cannot lose: whatever falls is replaced at once.
public class Rush : MonoBehaviour
{
    static readonly TPEnemyPool[] Roamers = { mites, gulpers, hives, hoppers };

    public static void Begin() => DontDestroyOnLoad(new GameObject("Rush", typeof(Rush)));

    static Vector3 Around(float distance) => TPGround.RandomOffset(1).normalized * distance;

    IEnumerator Start()
    {
        TPFrontEndMenu.gameMode = TPGameMode.Hard;
        Application.LoadLevel(TPLevels.Stage);
        do
            yield return null;
        while (TPGameState.playerProp == null || !TPGameState.playerProp.enabled);

        TPPhase[] phases = TPScene.Find<TPGameState>("GameState").hardPhases;
        while (true)
        {
            TPGameState.tuning = phases[phases.Length - 1];
            TPGameState.gauge = TPGameState.GaugeMax;
            TPPlayer.BeginProtection(TPProtection.Suspension);
            foreach (TPEnemyPool pool in Roamers)
                pool.Spawn(Around(110), pool.kind.poolSize);
            triggers.LaunchFree(Around(140));
            yield return null;
        }
    }
}

using VexilEngine;

/// Keeps the score, puts the hero at the start of a new game and delivers the vehicles that the shop sells.
public class TPSceneSetup : MonoBehaviour
{
    public const int ScoreMax = 999999;

    public static void AddScore(int points) => TPGameState.score = Mathf.Min(TPGameState.score + points, ScoreMax);

    /// Drops the skimmer beside the hero.
    public static void EnableRewardA() => TPGameState.counterItemA.Deliver();

    /// Drops the walker beside the hero.
    public static void EnableRewardB() => TPGameState.counterItemB.Deliver();

    /// Null when there is no such resource.
    public static GameObject SpawnEffect(string path, Vector3 position, string name)
    {
        return TPObjectFactory.LoadGameObject(path, position, name);
    }

    void Start()
    {
        if (!TPGameState.resuming)
            ResetStage();
    }

    /// The level marks the starting point by standing the walker on it.
    static void ResetStage()
    {
        TPGameState.heroTransform.position = TPGameState.counterItemB.transform.position.OnGround();
        TPGameState.counterItemB.Park();
        TPGameState.playerFollower.enabled = true;
    }
}

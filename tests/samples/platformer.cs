using System.Collections;
using VexilEngine;

public class Platformer : SampleTest
{
    private Transform mouse;

    public IEnumerator TheMouseJumpsOntoABeetleAndTakesACoin()
    {
        mouse = GameObject.Find("Mouse").transform;
        Transform beetle = GameObject.Find("RedBeetle(Clone)").transform;
        yield return Until(() => !RunTo(beetle), 5, "the beetle bursts");
        yield return Frames(3);
        Check.True(IsInPicture(mouse.position), "to see the mouse");
        Photograph("platformer");

        Transform coin = System.Array.Find(GameObject.FindGameObjectsWithTag("Coin"), IsOnTheGround).transform;
        yield return Until(() => !RunTo(coin), 5, "the coin is taken");
        yield return Frames(2);
        Check.True(ReadScreen().Contains("Coins 1 of 7"), "the counter, not " + ReadScreen());
    }

    private static bool IsOnTheGround(GameObject thing) => Garden.IsGround(thing.transform.position + Vector3.down);

    // Leaps over gaps, and just before the goal. False once that has gone.
    private bool RunTo(Transform goal)
    {
        if (!goal)
            return false;
        float way = goal.position.x - mouse.position.x;
        SetKey("D", way > 0.2f);
        SetKey("A", way < -0.2f);
        SetKey("Space", Mathf.Abs(way) < 4 || !Garden.IsGround(mouse.position + new Vector3(0.7f, -1.2f, 0)));
        return true;
    }
}

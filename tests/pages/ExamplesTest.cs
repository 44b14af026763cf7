using System.Collections;
using VexilEngine;

public class Examples : SampleTest
{
    /// By the keys of the first page.
    public IEnumerator TheFirstGameCanBeWon()
    {
        Transform hero = GameObject.Find("Hero").transform;
        foreach (GameObject coin in GameObject.FindGameObjectsWithTag("Coin"))
        {
            for (int frame = 0; coin && frame < 150; frame++)
            {
                Vector3 way = coin.transform.position - hero.position;
                SetKey("A", way.x < -0.2f);
                SetKey("D", way.x > 0.2f);
                SetKey("S", way.z < -0.2f);
                SetKey("W", way.z > 0.2f);
                if (frame == 30) Photograph("begin");
                yield return null;
            }
        }
        yield return null;
        Check.True(ReadScreen().Contains("You win!"), "the end of the game");
    }

    /// The code that the other pages quote runs without an error.
    public IEnumerator TheOthersRun()
    {
        Application.LoadLevel("Show");
        yield return Seconds(1);
        Press(0, 100, 30);
        yield return Frames(2);
        Release(0);
        Check.True(GameObject.Find("Flag").transform.position.x < -1, "the flag stands where one clicks");
        yield return Tap(440, 298);
        Check.True(ReadScreen().Contains("Paused"), "the menu is open");
    }
}

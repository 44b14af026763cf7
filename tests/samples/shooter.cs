using System.Collections;
using VexilEngine;

public class ShooterTest : SampleTest
{
    public IEnumerator AGhostThatComesIsShot()
    {
        Transform hero = GameObject.Find("Hero").transform;
        Vector3 start = hero.position;
        SetKey("W", true);
        yield return Until(() => GameObject.FindWithTag("Ghost"), 5, "a ghost");
        SetKey("W", false);
        Check.True(hero.InverseTransformPoint(start).z < -2, "the hero has walked ahead");

        Press(0, 240, 160);
        yield return Until(() => { AimAtGhost(); return ReadScreen().Contains("Ghosts 1"); }, 15, "a ghost is shot");
        Photograph("shooter");
        yield return null;
    }

    public IEnumerator WhomTheLastGhostOfAWaveGetsCanBeginAgain()
    {
        GameObject.Find("Hero").GetComponent<Hero>().health = 3;        // As many as come.
        yield return Until(() => ReadScreen().Contains("They got you!"), 20, "the last ghost gets him");
        yield return Frames(3);
        Check.True(ReadScreen().Contains("Again"), "the button, not " + ReadScreen());
    }

    // Turns around if there is none in the picture.
    private static void AimAtGhost()
    {
        GameObject ghost = GameObject.FindWithTag("Ghost");
        if (!ghost)
            return;
        Vector3 heart = ghost.transform.position + Vector3.up;
        Vector2 goal = IsInPicture(heart) ? (Vector2)Camera.main.WorldToScreenPoint(heart) : new Vector2(450, 160);
        Move(0, goal.x, goal.y);
    }
}

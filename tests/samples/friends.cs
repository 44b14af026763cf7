using System.Collections;
using VexilEngine;

public class Friends : SampleTest
{
    private Transform me, friend;
    private int placeSteps, glideSteps;         // Frames in which the friend's body has moved, and his model.

    public IEnumerator TwoSeeEachOtherGlideToTheirStars()
    {
        bool hosts = BringFriend();
        yield return Enter(hosts);
        yield return Await(() => ReadScreen().Split('\n').Length > 2 && FindSkaters(), "two skaters");

        StartCoroutine(WatchFriend());
        yield return Await(SkateToStar, "both have a star");
        Photograph("friends");
        Check.True(Vector3.Distance(Camera.main.transform.position, me.position) < 10, "the camera follows");
        Check.True(glideSteps > 1.5f * placeSteps, $"{glideSteps} steps seen of {placeSteps} that came");
        yield return Meet();
    }

    public IEnumerator WhoComesBackFindsHisFriendInTheNextLevel()
    {
        bool hosts = BringFriend();
        yield return Enter(hosts);
        if (hosts)
            yield return Tap(442, 268);
        yield return Await(() => IsIn("Dawn", 2), "both go on");
        yield return Meet();

        if (!hosts)
            yield return Tap(442, 298);
        yield return Await(() => hosts ? IsIn("Dawn", 1) : IsIn("Lake", 0), "he has left");
        yield return Meet();

        if (!hosts)
            yield return Enter(hosts);
        yield return Await(() => IsIn("Dawn", 2), "he is back");
        Photograph("friends-next");
        yield return Meet();
    }

    private Coroutine Enter(bool hosts)
    {
        GameObject.Find("Lobby").GetComponent<Lobby>().port = GetPort();
        return Tap(hosts ? 192 : 287, 123);
    }

    private static bool IsIn(string level, int skaters)
    {
        return Application.loadedLevelName == level && GameObject.FindGameObjectsWithTag("Player").Length == skaters;
    }

    private bool FindSkaters()
    {
        foreach (GameObject skater in GameObject.FindGameObjectsWithTag("Player"))
        {
            if (skater.GetComponent<Skater>().enabled)
                me = skater.transform;
            else
                friend = skater.transform;
        }
        return me && friend;
    }

    private IEnumerator WatchFriend()
    {
        Transform model = friend.Find("Model");
        while (true)
        {
            Vector3 place = friend.position, seen = model.position;
            yield return null;
            if (Vector3.Distance(place, friend.position) > 0.001f) placeSteps++;
            if (Vector3.Distance(seen, model.position) > 0.001f) glideSteps++;
        }
    }

    private bool SkateToStar()
    {
        Vector3 way = new Vector3(100, 0, 0);
        for (int i = 0; i < 8; i++)
        {
            Vector3 other = GameObject.Find("Star" + i).transform.position - me.position;
            if (other.magnitude < way.magnitude) way = other;
        }
        SetKey("W", way.z > 0.3f);
        SetKey("S", way.z < -0.3f);
        SetKey("D", way.x > 0.3f);
        SetKey("A", way.x < -0.3f);
        return ReadScreen().Contains("tester  1") && !ReadScreen().Contains("tester  0");
    }
}

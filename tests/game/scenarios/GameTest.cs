using System;
using VexilEngine;

/// The base of tests that play Halvane.
public abstract class GameTest : AppTest
{
    /// A time scale for long waits in which nothing depends on the length of a frame.
    protected const float FastForward = 10;

    public static Vector2 CentreOf(GUITexture picture)
    {
        Rect inset = picture.pixelInset;
        Vector3 anchor = picture.transform.position;
        return new Vector2(anchor.x * Screen.width + inset.x + inset.width / 2,
                           anchor.y * Screen.height + inset.y + inset.height / 2);
    }

    /// The level's one component of a class.
    protected static T Find<T>() where T : Component
    {
        return Array.Find(TestHost.AllGameObjects(), owner => owner.GetComponent<T>() != null).GetComponent<T>();
    }

    protected Coroutine Tap(GUITexture picture) => Tap(CentreOf(picture).x, CentreOf(picture).y);
}

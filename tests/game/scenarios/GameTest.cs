using System;
using System.Collections;
using VexilEngine;

/// The base of tests that play the real game, with its real levels, on a driven clock.
public abstract class GameTest : ScriptTest
{
    public const float FrameTime = 1f / 30;
    /// A time scale for long waits in which nothing depends on the length of a frame.
    protected const float FastForward = 10;

    const int TappingFinger = 0;

    /// The game time that the last `Until` took.
    protected float waited;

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

    protected static WaitForSeconds Seconds(float seconds) => new WaitForSeconds(seconds);

    /// Yield it to wait for something that must happen within a number of seconds on the clock.
    protected Coroutine Until(Func<bool> condition, float limit, string what)
    {
        return StartCoroutine(Await(condition, limit, what));
    }

    /// Yield it to check something in every frame for a number of seconds on the clock.
    protected Coroutine Throughout(Func<bool> condition, float seconds, string what)
    {
        return StartCoroutine(Watch(condition, seconds, what));
    }

    protected Coroutine Tap(GUITexture picture) => StartCoroutine(TapAt(CentreOf(picture)));

    IEnumerator Await(Func<bool> condition, float limit, string what)
    {
        float start = Time.time;
        for (int frame = 0; !condition(); frame++)
        {
            Check.True(frame * FrameTime < limit, $"'{what}' within {limit} s");
            yield return null;
        }
        waited = Time.time - start;
    }

    static IEnumerator Watch(Func<bool> condition, float seconds, string what)
    {
        for (int frame = 0; frame * FrameTime < seconds; frame++)
        {
            Check.True(condition(), $"'{what}' in frame {frame}");
            yield return null;
        }
    }

    IEnumerator TapAt(Vector2 point)
    {
        TestHost.Press(TappingFinger, point.x, point.y);
        yield return Frames(2);
        TestHost.Release(TappingFinger);
        yield return Frames(2);
    }
}

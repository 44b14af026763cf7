using System;
using System.Collections;
using VexilEngine;

/// <summary>The base of tests that play a whole game, with its real levels, on a driven clock.</summary>
public abstract class AppTest : ScriptTest
{
    public const float FrameTime = 1f / 30;

    /// <summary>The game time that the last `Until` took.</summary>
    protected float waited;

    protected static WaitForSeconds Seconds(float seconds) => new WaitForSeconds(seconds);

    /// <summary>Yield it to wait for something that must happen within a number of seconds on the clock.</summary>
    protected Coroutine Until(Func<bool> condition, float limit, string what)
    {
        return StartCoroutine(Await(condition, limit, what));
    }

    /// <summary>Yield it to check something in every frame for a number of seconds on the clock.</summary>
    protected Coroutine Throughout(Func<bool> condition, float seconds, string what)
    {
        return StartCoroutine(Watch(condition, seconds, what));
    }

    private IEnumerator Await(Func<bool> condition, float limit, string what)
    {
        float start = Time.time;
        for (int frame = 0; !condition(); frame++)
        {
            Check.True(frame * FrameTime < limit, $"'{what}' within {limit} s");
            yield return null;
        }
        waited = Time.time - start;
    }

    private static IEnumerator Watch(Func<bool> condition, float seconds, string what)
    {
        for (int frame = 0; frame * FrameTime < seconds; frame++)
        {
            Check.True(condition(), $"'{what}' in frame {frame}");
            yield return null;
        }
    }
}

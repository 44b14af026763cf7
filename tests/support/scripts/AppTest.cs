using System;
using System.Collections;
using System.Runtime.CompilerServices;
using VexilEngine;

/// <summary>
/// The base of tests that play a whole game, with its real levels, on a driven clock. Points are in pixels from the lower
/// left, and scripts see touches and keys in the next frame.
/// </summary>
public abstract class AppTest : ScriptTest
{
    public const float FrameTime = 1f / 30;

    /// <summary>The game time that the last `Until` took.</summary>
    protected float waited;

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Press(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Move(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Release(int finger);

    /// <summary>The key is named as in the key map.</summary>
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void SetKey(string key, bool down);

    /// <summary>Saves the next frame as a PNG file of that name if VEXIL_TEST_PICTURES names a folder.</summary>
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Photograph(string name);

    protected Coroutine Tap(float x, float y) => StartCoroutine(TapAt(x, y));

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

    private IEnumerator TapAt(float x, float y)
    {
        const int Finger = 9;
        Press(Finger, x, y);
        yield return Frames(2);
        Release(Finger);
        yield return Frames(2);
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

using System.Collections;
using VexilEngine;

/// These tests act and look at the end of a frame, when every program has taken its step and the picture is drawn.
public abstract class FrameworkTest : ScriptTest
{
    /// What a frame of the test engine takes at a time scale of 1.
    const float RealFrameTime = 0.1f;

    /// Yield it to have every frame take that long, from the one that has just ended on.
    protected Coroutine UseFrameTime(float seconds)
    {
        // Programs remember the time of the last frame they saw by its number, and each test counts frames anew.
        new TPCode(this, null).UpdateFrameTime();
        Time.timeScale = seconds / RealFrameTime;
        return Steps(3);
    }

    /// Yield it to wait until that many more frames have ended.
    protected Coroutine Steps(int count = 1) => StartCoroutine(WaitForFrames(count));

    /// A handle with a clock of its own.
    protected static TPCode CodeOf(TPObjectSuper actor) => new TPCode(actor, actor.Target);

    protected static Vector3 X(float x) => new Vector3(x, 0, 0);

    /// The direction that many degrees to the right of straight ahead.
    protected static Vector3 Heading(float degrees) => Quaternion.AngleAxis(degrees, Vector3.up) * Vector3.forward;

    static IEnumerator WaitForFrames(int count)
    {
        for (int frame = 0; frame < count; frame++)
        {
            yield return null;
            yield return TPWait.EndOfFrame;
        }
    }
}

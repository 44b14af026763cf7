using System;
using System.Collections;
using VexilEngine;

/// The few ways in which screen pictures come and go. Distances are in pixels.
public static class TPScreenMotion
{
    const float RowInterval = 0.03f;

    public static void MoveBy(this GUITexture picture, float dx, float dy) => picture.Change(dx, dy, 0, 0);

    /// Adds to each of the four numbers of the picture's rectangle.
    public static void Change(this GUITexture picture, float dx, float dy, float dWidth, float dHeight)
    {
        Rect inset = picture.pixelInset;
        picture.pixelInset = new Rect(inset.x + dx, inset.y + dy, inset.width + dWidth, inset.height + dHeight);
    }

    /// Does `step` a number of times, and waits after each: so many seconds of game time or, without them, for the
    /// end of the frame, which also comes while the game is paused.
    public static IEnumerator Repeat(int count, float seconds, Action step)
    {
        object wait = seconds > 0 ? new WaitForSeconds(seconds) : (object)TPWait.EndOfFrame;
        for (int i = 0; i < count; i++)
        {
            step();
            yield return wait;
        }
    }

    public static Coroutine Steps(this MonoBehaviour host, int count, float seconds, Action step)
    {
        return host.StartCoroutine(Repeat(count, seconds, step));
    }

    public static Coroutine Frames(this MonoBehaviour host, int count, Action step) => host.Steps(count, 0, step);

    /// Lasts some seconds on the clock, whatever the time scale is.
    public static IEnumerator RealSeconds(float seconds)
    {
        for (float end = Time.realtimeSinceStartup + seconds; Time.realtimeSinceStartup < end;)
            yield return null;
    }

    /// Moves pictures sideways together until the first stands at `targetX`. It goes `step` at a time, and jumps the
    /// rest of the way once that is less than `snap`.
    public static IEnumerator Slide(GUITexture[] pictures, float targetX, float step, float snap, float seconds)
    {
        for (bool arrived = false; !arrived;)
        {
            float left = targetX - pictures[0].pixelInset.x;
            float move = Mathf.Abs(left) < snap ? left : Math.Sign(left) * step;
            arrived = move == left;
            foreach (GUITexture picture in pictures)
                picture.MoveBy(move, 0);
            yield return new WaitForSeconds(seconds);
        }
    }

    /// Drops a row of a record table by `steps` steps, twice as many at a time as the time before, so that it falls
    /// ever faster. A negative `step` lifts it. `text` may be null.
    public static IEnumerator SlideRow(GUITexture picture, GUIText text, int steps, float step)
    {
        for (int batch = 1; steps > 0; steps -= batch, batch *= 2)
        {
            float distance = Mathf.Min(batch, steps) * step;
            picture.MoveBy(0, -distance);
            if (text != null)
                text.pixelOffset = new Vector2(text.pixelOffset.x, text.pixelOffset.y - distance);
            yield return new WaitForSeconds(RowInterval);
        }
    }
}

using VexilEngine;

/// What coroutines yield again and again.
public static class TPWait
{
    /// Passes once per drawn frame, also while the game is paused.
    public static readonly WaitForEndOfFrame EndOfFrame = new WaitForEndOfFrame();

    /// The next frame in which game time passes.
    public static readonly WaitForSeconds FrameOfPlay = new WaitForSeconds(0.01f);
}

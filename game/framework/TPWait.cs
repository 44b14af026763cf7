using VexilEngine;

/// What coroutines yield again and again.
public static class TPWait
{
    /// Passes once per drawn frame, also while the game is paused.
    public static readonly WaitForEndOfFrame EndOfFrame = new WaitForEndOfFrame();
}

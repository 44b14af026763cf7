using VexilEngine;

public static class TPTouches
{
    /// The screens treat a cancelled touch like one that ended.
    public static bool IsLifted(this Touch touch)
    {
        return touch.phase == TouchPhase.Ended || touch.phase == TouchPhase.Canceled;
    }
}

using System;

namespace VexilEngine
{
    /// <summary>Real time, counted from start-up: it never jumps, and it ignores the time scale.</summary>
    internal static class SystemClock
    {
        public static DateTime now => new DateTime().AddSeconds(Time.realtimeSinceStartup);
    }
}

using System;

namespace VexilEngine
{
    /// <summary>The wall clock.</summary>
    internal static class SystemClock
    {
        public static DateTime now => DateTime.Now;
    }
}

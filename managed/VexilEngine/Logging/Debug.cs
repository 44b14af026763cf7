using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Writes to the engine's log.</summary>
    public static class Debug
    {
        private enum Level
        {
            Log = 0,
            Warning = 1,
            Error = 2,
        }

        public static void Log(object message) => Internal_Log(Level.Log, message?.ToString() ?? "Null", null);

        public static void LogWarning(object message) => Internal_Log(Level.Warning, message.ToString(), null);

        public static void LogError(object message) => Internal_Log(Level.Error, message.ToString(), null);

        /// <summary>With the script line that it came from.</summary>
        [MethodImpl(InternalCall)]
        internal static extern void LogException(Exception exception);

        [MethodImpl(InternalCall)]
        private static extern void Internal_Log(Level level, string msg, Object context);
    }
}

using System;
using System.Collections;
using System.Reflection;
using System.Threading;

namespace VexilEngine
{
    /// <summary>
    /// The ways into scripts that the engine takes thousands of times a frame. It calls their machine code as plain
    /// functions, so no exception may leave them.
    /// </summary>
    internal static class DirectCalls
    {
        public static Exception Run(Action action)
        {
            try
            {
                action();
                return null;
            }
            catch (Exception exception)
            {
                return Swallow(exception);
            }
        }

        /// <summary>One step of a coroutine.</summary>
        public static Exception Step(IEnumerator routine, out bool goesOn, out object yielded)
        {
            goesOn = false;
            yielded = null;
            try
            {
                goesOn = routine.MoveNext();
                yielded = goesOn ? routine.Current : null;
                return null;
            }
            catch (Exception exception)
            {
                return Swallow(exception);
            }
        }

        /// <summary>Called the ordinary way, once for each script and method.</summary>
        public static Action Bind(object script, MethodInfo method) =>
            (Action)Delegate.CreateDelegate(typeof(Action), script, method);

        private static Exception Swallow(Exception exception)
        {
            // It would leave the catch block again, and end the game.
            if (exception is ThreadAbortException)
                Thread.ResetAbort();
            return exception;
        }
    }
}

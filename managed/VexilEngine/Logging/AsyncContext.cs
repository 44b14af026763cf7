using System;
using System.Threading;

namespace VexilEngine
{
    /// <summary>
    /// Runs what follows an <c>await</c> in the thread pool, as it does without a context, but logs what is thrown there.
    /// </summary>
    internal sealed class AsyncContext : SynchronizationContext
    {
        public override void Post(SendOrPostCallback call, object state) =>
            ThreadPool.QueueUserWorkItem(unused => Run(call, state));

        private void Run(SendOrPostCallback call, object state)
        {
            SetSynchronizationContext(this);
            try
            {
                call(state);
            }
            catch (Exception exception)
            {
                Debug.LogException(exception);
            }
        }
    }
}

using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Work of the loading thread. A coroutine that yields it resumes when it is done.</summary>
    public class AsyncOperation
    {
        internal IntPtr m_NativePtr;

        internal AsyncOperation() { }

        ~AsyncOperation() => InternalDestroy();

        [MethodImpl(InternalCall)]
        private extern void InternalDestroy();
    }
}

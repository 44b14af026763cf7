using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A running coroutine. One other coroutine may yield it to wait for its end.</summary>
    public sealed class Coroutine
    {
        internal IntPtr m_NativePtr;

        private Coroutine() { }

        ~Coroutine() => ReleaseCoroutine();

        [MethodImpl(InternalCall)]
        private extern void ReleaseCoroutine();
    }
}

using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A timed entry of a clip. It refers to the entry only during the call that receives it.</summary>
    public sealed class AnimationEvent
    {
        internal IntPtr m_NativePtr;

        private AnimationEvent() { }

        ~AnimationEvent()
        {
            if (m_NativePtr != IntPtr.Zero)
                Destroy();
        }

        [MethodImpl(InternalCall)]
        private extern void Destroy();
    }
}

using System;

namespace VexilEngine
{
    /// <summary>The state that OnSerializeNetworkView is sending or receiving.</summary>
    public sealed class BitStream
    {
        // The engine's serializer; zero once that call has returned.
        internal IntPtr m_NativePtr;

        private BitStream() { }
    }
}

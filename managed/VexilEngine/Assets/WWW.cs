using System;

namespace VexilEngine
{
    /// <summary>A download that native code has handed over. A coroutine yields it to wait for its end.</summary>
    public sealed class WWW
    {
        // The engine sets it, and clears it when the download is gone.
        internal IntPtr m_NativePtr;

        private WWW() { }
    }
}

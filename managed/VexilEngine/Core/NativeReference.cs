using System;

namespace VexilEngine
{
    /// <summary>Refers to an engine record that is owned elsewhere; equals null once the record is gone.</summary>
    public class NativeReference
    {
        internal IntPtr m_NativePtr;

        internal NativeReference() { }

        public static bool operator ==(NativeReference x, NativeReference y) => PointerOf(x) == PointerOf(y);

        public static bool operator !=(NativeReference x, NativeReference y) => !(x == y);

        public override bool Equals(object other) => this == other as NativeReference;

        public override int GetHashCode() => unchecked((int)m_NativePtr.ToInt64());

        private static IntPtr PointerOf(NativeReference reference) =>
            ReferenceEquals(reference, null) ? IntPtr.Zero : reference.m_NativePtr;
    }
}

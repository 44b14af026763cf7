using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// The finger, keys and screen of the test application; see GUITestApp.cpp. All is in GUI coordinates.
    /// </summary>
    internal static class GUIDriver
    {
        [MethodImpl(InternalCall)]
        public static extern void Press(float x, float y, int finger = 0);

        [MethodImpl(InternalCall)]
        public static extern void Move(float x, float y);

        [MethodImpl(InternalCall)]
        public static extern void Release(int finger = 0);

        [MethodImpl(InternalCall)]
        public static extern void Type(string text);

        [MethodImpl(InternalCall)]
        public static extern void PressReturn();

        [MethodImpl(InternalCall)]
        public static extern void PressBackspace();

        [MethodImpl(InternalCall)]
        public static extern void Compose(string text);

        [MethodImpl(InternalCall)]
        public static extern void QueueEvent(EventType type, int character, EventModifiers modifiers, float wheel);

        [MethodImpl(InternalCall)]
        public static extern Color GetPixel(float x, float y);

        /// <summary>The bounds of all that is not black.</summary>
        [MethodImpl(InternalCall)]
        public static extern Rect GetCoveredRect();
    }
}

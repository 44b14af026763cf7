using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>How a skin's text fields select and show their cursor.</summary>
    [Serializable, SerializePrivateVariables]
    public sealed class GUISettings
    {
        private bool m_DoubleClickSelectsWord = true;
        private bool m_TripleClickSelectsLine = true;
        private Color m_CursorColor = Color.white;
        private float m_CursorFlashSpeed = -1f;
        private Color m_SelectionColor = new Color(0.5f, 0.5f, 1f);

        public bool doubleClickSelectsWord => m_DoubleClickSelectsWord;

        public bool tripleClickSelectsLine => m_TripleClickSelectsLine;

        public Color cursorColor => m_CursorColor;

        /// <summary>Seconds from one blink to the next; 0 for a steady cursor.</summary>
        public float cursorFlashSpeed => m_CursorFlashSpeed >= 0f ? m_CursorFlashSpeed : Internal_GetCursorFlashSpeed();

        public Color selectionColor => m_SelectionColor;

        [MethodImpl(InternalCall)]
        private static extern float Internal_GetCursorFlashSpeed();
    }
}

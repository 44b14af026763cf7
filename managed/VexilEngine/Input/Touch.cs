using System.Runtime.InteropServices;

namespace VexilEngine
{
    /// <summary>One finger on the screen. The fields mirror the engine's touch record.</summary>
    [StructLayout(LayoutKind.Sequential, Pack = 4)]
    public struct Touch
    {
        private int m_FingerId;
        private Vector2 m_Position;
        private Vector2 m_DeltaPosition;
        private float m_DeltaTime;
        private int m_TapCount;
        private TouchPhase m_Phase;

        /// <summary>The same for as long as the finger stays down.</summary>
        public int fingerId => m_FingerId;

        /// <summary>In pixels from the bottom left corner.</summary>
        public Vector2 position => m_Position;

        public Vector2 deltaPosition => m_DeltaPosition;

        public float deltaTime => m_DeltaTime;

        public int tapCount => m_TapCount;

        public TouchPhase phase => m_Phase;
    }
}

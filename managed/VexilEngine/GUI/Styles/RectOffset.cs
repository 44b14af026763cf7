using System;

namespace VexilEngine
{
    /// <summary>Four margins, in pixels.</summary>
    [Serializable, SerializePrivateVariables]
    public sealed class RectOffset
    {
        private int m_Left;
        private int m_Right;
        private int m_Top;
        private int m_Bottom;
        private readonly GUIStyle m_Owner;

        public RectOffset() { }

        internal RectOffset(GUIStyle owner) => m_Owner = owner;

        public int left
        {
            get => m_Left;
            set => Store(ref m_Left, value);
        }

        public int right
        {
            get => m_Right;
            set => Store(ref m_Right, value);
        }

        public int top
        {
            get => m_Top;
            set => Store(ref m_Top, value);
        }

        public int bottom
        {
            get => m_Bottom;
            set => Store(ref m_Bottom, value);
        }

        public int horizontal => m_Left + m_Right;

        public int vertical => m_Top + m_Bottom;

        /// <summary>The rectangle grown by the margins.</summary>
        public Rect Add(Rect rect) =>
            new Rect(rect.x - left, rect.y - top, rect.width + left + right, rect.height + top + bottom);

        /// <summary>The rectangle shrunk by the margins.</summary>
        public Rect Remove(Rect rect) =>
            new Rect(rect.x + left, rect.y + top, rect.width - left - right, rect.height - top - bottom);

        public override string ToString() => $"RectOffset (l:{left} r:{right} t:{top} b:{bottom})";

        private void Store(ref int field, int value)
        {
            field = value;
            m_Owner?.Apply();
        }
    }
}

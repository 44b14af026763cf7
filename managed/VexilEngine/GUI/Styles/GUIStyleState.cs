using System;

namespace VexilEngine
{
    /// <summary>One look of a style, such as hovered or pressed.</summary>
    [Serializable]
    public sealed class GUIStyleState
    {
        [SerializeField] internal Texture2D m_Background;
        [SerializeField] private Color m_TextColor = Color.black;
        private readonly GUIStyle m_Owner;

        public GUIStyleState() { }

        internal GUIStyleState(GUIStyle owner) => m_Owner = owner;

        public Color textColor
        {
            get => m_TextColor;
            set
            {
                m_TextColor = value;
                m_Owner?.Apply();
            }
        }
    }
}

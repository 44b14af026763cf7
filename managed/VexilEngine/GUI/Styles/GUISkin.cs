using System;
using System.Collections.Generic;

namespace VexilEngine
{
    /// <summary>A font and a style for every kind of control, stored as an asset.</summary>
    public sealed class GUISkin : ScriptableObject
    {
        [SerializeField] private Font m_Font;
        [SerializeField] private GUIStyle m_Box;
        [SerializeField] private GUIStyle m_Button;
        [SerializeField] private GUIStyle m_Toggle;
        [SerializeField] private GUIStyle m_Label;
        [SerializeField] private GUIStyle m_TextField;
        [SerializeField] private GUIStyle m_TextArea;
        [SerializeField] private GUIStyle m_Window;
        [SerializeField] private GUIStyle m_HorizontalSlider;
        [SerializeField] private GUIStyle m_HorizontalSliderThumb;
        [SerializeField] private GUIStyle m_VerticalSlider;
        [SerializeField] private GUIStyle m_VerticalSliderThumb;
        [SerializeField] private GUIStyle m_HorizontalScrollbar;
        [SerializeField] private GUIStyle m_HorizontalScrollbarThumb;
        [SerializeField] private GUIStyle m_HorizontalScrollbarLeftButton;
        [SerializeField] private GUIStyle m_HorizontalScrollbarRightButton;
        [SerializeField] private GUIStyle m_VerticalScrollbar;
        [SerializeField] private GUIStyle m_VerticalScrollbarThumb;
        [SerializeField] private GUIStyle m_VerticalScrollbarUpButton;
        [SerializeField] private GUIStyle m_VerticalScrollbarDownButton;
        [SerializeField] private GUIStyle m_ScrollView;
        [SerializeField] private GUIStyle[] m_CustomStyles = new GUIStyle[1];
        [SerializeField] private GUISettings m_Settings = new GUISettings();
        private Dictionary<string, GUIStyle> m_Styles;

        internal delegate void SkinChangedDelegate();

        internal static event SkinChangedDelegate skinChanged;

        /// <summary>Stands in for a style that a skin lacks.</summary>
        public static GUIStyle error { get; } = MakeErrorStyle();

        internal static GUISkin current { get; private set; }

        public Font font => m_Font;

        public GUIStyle box => m_Box;

        public GUIStyle button => m_Button;

        public GUIStyle toggle => m_Toggle;

        public GUIStyle label => m_Label;

        public GUIStyle textField => m_TextField;

        public GUIStyle textArea => m_TextArea;

        public GUIStyle window => m_Window;

        public GUIStyle horizontalSlider => m_HorizontalSlider;

        public GUIStyle horizontalSliderThumb => m_HorizontalSliderThumb;

        public GUIStyle verticalSlider => m_VerticalSlider;

        public GUIStyle verticalSliderThumb => m_VerticalSliderThumb;

        public GUIStyle horizontalScrollbar => m_HorizontalScrollbar;

        public GUIStyle horizontalScrollbarThumb => m_HorizontalScrollbarThumb;

        public GUIStyle horizontalScrollbarLeftButton => m_HorizontalScrollbarLeftButton;

        public GUIStyle horizontalScrollbarRightButton => m_HorizontalScrollbarRightButton;

        public GUIStyle verticalScrollbar => m_VerticalScrollbar;

        public GUIStyle verticalScrollbarThumb => m_VerticalScrollbarThumb;

        public GUIStyle verticalScrollbarUpButton => m_VerticalScrollbarUpButton;

        public GUIStyle verticalScrollbarDownButton => m_VerticalScrollbarDownButton;

        public GUIStyle scrollView => m_ScrollView;

        public GUIStyle[] customStyles => m_CustomStyles;

        public GUISettings settings => m_Settings;

        /// <summary>The style of that name, in any case; else a warning and the error style.</summary>
        public GUIStyle GetStyle(string styleName)
        {
            GUIStyle style = FindStyle(styleName);
            if (style == null)
                Debug.LogWarning($"Unable to find style '{styleName}' in skin '{this}' ({Event.current?.type})");
            return style ?? error;
        }

        /// <summary>The style of that name, in any case, or null.</summary>
        public GUIStyle FindStyle(string styleName)
        {
            if (this == null)
            {
                Debug.LogError("The GUI skin has been destroyed.");
                return null;
            }
            BuildStyleCache();
            return m_Styles.TryGetValue(styleName, out GUIStyle style) ? style : null;
        }

        internal void MakeCurrent()
        {
            // Controls derive the names of their parts from a style's name, which the cache assigns.
            BuildStyleCache();
            current = this;
            GUIStyle.SetDefaultFont(m_Font);
            skinChanged?.Invoke();
        }

        private static GUIStyle MakeErrorStyle()
        {
            var style = new GUIStyle { stretchHeight = true };
            style.normal.textColor = Color.red;
            return style;
        }

        private void BuildStyleCache()
        {
            if (m_Styles != null)
                return;

            m_Styles = new Dictionary<string, GUIStyle>(StringComparer.OrdinalIgnoreCase);
            Enter(ref m_Box, nameof(box));
            Enter(ref m_Button, nameof(button));
            Enter(ref m_Toggle, nameof(toggle));
            Enter(ref m_Label, nameof(label));
            Enter(ref m_Window, nameof(window));
            Enter(ref m_TextField, nameof(textField));
            Enter(ref m_TextArea, nameof(textArea));
            Enter(ref m_HorizontalSlider, nameof(horizontalSlider));
            Enter(ref m_HorizontalSliderThumb, nameof(horizontalSliderThumb));
            Enter(ref m_VerticalSlider, nameof(verticalSlider));
            Enter(ref m_VerticalSliderThumb, nameof(verticalSliderThumb));
            Enter(ref m_HorizontalScrollbar, nameof(horizontalScrollbar));
            Enter(ref m_HorizontalScrollbarThumb, nameof(horizontalScrollbarThumb));
            Enter(ref m_HorizontalScrollbarLeftButton, nameof(horizontalScrollbarLeftButton));
            Enter(ref m_HorizontalScrollbarRightButton, nameof(horizontalScrollbarRightButton));
            Enter(ref m_VerticalScrollbar, nameof(verticalScrollbar));
            Enter(ref m_VerticalScrollbarThumb, nameof(verticalScrollbarThumb));
            Enter(ref m_VerticalScrollbarUpButton, nameof(verticalScrollbarUpButton));
            Enter(ref m_VerticalScrollbarDownButton, nameof(verticalScrollbarDownButton));
            Enter(ref m_ScrollView, nameof(scrollView));
            foreach (GUIStyle style in m_CustomStyles)
            {
                if (style != null)
                    m_Styles[style.name] = style;
            }
        }

        private void Enter(ref GUIStyle style, string key)
        {
            style = style ?? new GUIStyle();
            style.name = key;
            m_Styles[key] = style;
        }
    }
}

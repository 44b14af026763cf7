using System;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// How a control is drawn and measured. The engine works on a copy of the fields, which every setter renews.
    /// </summary>
    [Serializable, SerializePrivateVariables]
    public sealed class GUIStyle
    {
        /// <summary>Draws nothing but the content.</summary>
        public static readonly GUIStyle none = new GUIStyle();

        /// <summary>False while a window without the focus runs.</summary>
        internal static bool showKeyboardFocus = true;

        [NonSerialized] private IntPtr m_NativePtr;
        internal string m_Name = "";
        internal GUIStyleState m_Normal;
        internal GUIStyleState m_Hover;
        internal GUIStyleState m_Active;
        internal GUIStyleState m_Focused;
        internal GUIStyleState m_OnNormal;
        internal GUIStyleState m_OnHover;
        internal GUIStyleState m_OnActive;
        internal GUIStyleState m_OnFocused;
        internal RectOffset m_Border;
        internal RectOffset m_Padding;
        internal RectOffset m_Margin;
        internal RectOffset m_Overflow;
        internal Font m_Font;
        internal ImagePosition m_ImagePosition;
        internal TextAnchor m_Alignment;
        internal bool m_WordWrap;
        internal TextClipping m_Clipping = TextClipping.Clip;
        internal Vector2 m_ContentOffset;
        internal Vector2 m_ClipOffset;
        internal float m_FixedWidth;
        internal float m_FixedHeight;
        internal int m_FontSize;
        internal int m_FontStyle;
        internal bool m_StretchWidth = true;
        internal bool m_StretchHeight;

        public GUIStyle()
        {
            m_Normal = new GUIStyleState(this);
            m_Hover = new GUIStyleState(this);
            m_Active = new GUIStyleState(this);
            m_Focused = new GUIStyleState(this);
            m_OnNormal = new GUIStyleState(this);
            m_OnHover = new GUIStyleState(this);
            m_OnActive = new GUIStyleState(this);
            m_OnFocused = new GUIStyleState(this);
            m_Border = new RectOffset(this);
            m_Padding = new RectOffset(this);
            m_Margin = new RectOffset(this);
            m_Overflow = new RectOffset(this);
            Init();
            Apply();
        }

        ~GUIStyle() => Cleanup();

        public string name
        {
            get => m_Name;
            set => m_Name = value;
        }

        public GUIStyleState normal => m_Normal;

        /// <summary>The inset of the content.</summary>
        public RectOffset padding => m_Padding;

        /// <summary>The distance to the neighbours.</summary>
        public RectOffset margin => m_Margin;

        public Vector2 contentOffset
        {
            set => Store(ref m_ContentOffset, value);
        }

        public Vector2 clipOffset
        {
            set => Store(ref m_ClipOffset, value);
        }

        /// <summary>0 when the width is not fixed.</summary>
        public float fixedWidth => m_FixedWidth;

        /// <summary>0 when the height is not fixed.</summary>
        public float fixedHeight => m_FixedHeight;

        // Only the automatic layout reads the stretch flags, so the engine's copy does not hold them.
        public bool stretchWidth
        {
            get => m_StretchWidth;
            set => m_StretchWidth = value;
        }

        public bool stretchHeight
        {
            get => m_StretchHeight;
            set => m_StretchHeight = value;
        }

        public float lineHeight => Mathf.Round(Internal_GetLineHeight());

        /// <summary>Draws only the background.</summary>
        public void Draw(Rect position, bool isHover, bool isActive, bool on, bool hasKeyboardFocus) =>
            Draw(position, GUIContent.none, isHover, isActive, on, hasKeyboardFocus);

        public void Draw(Rect position, GUIContent content, bool isHover, bool isActive, bool on, bool hasKeyboardFocus)
        {
            var arguments = new DrawArguments(position, content);
            Internal_Draw(ref arguments, isHover, isActive, on, hasKeyboardFocus);
        }

        /// <summary>Draws a control in the look that the mouse and the keyboard focus give it.</summary>
        public void Draw(Rect position, GUIContent content, int controlID, bool on = false)
        {
            bool containsMouse = position.Contains(Event.current.mousePosition);
            bool mouseInside = containsMouse && GUIClip.enabled;
            bool hot = GUIUtility.hotControl == controlID;

            Draw(position, content,
                isHover: mouseInside && (hot || GUI.isMouseFree),
                isActive: containsMouse && hot && GUI.enabled,
                on: on,
                hasKeyboardFocus: ShowsFocus(controlID) && GUI.enabled);
        }

        /// <summary>Draws the blinking text cursor in front of a character.</summary>
        public void DrawCursor(Rect position, GUIContent content, int controlID, int character)
        {
            if (Event.current.type != EventType.Repaint)
                return;

            Apply();
            var arguments = new DrawArguments(position, content);
            Color color = BlinkingCursorColor();
            INTERNAL_CALL_Internal_DrawCursor(ref arguments, character, ref color);
        }

        public void DrawWithTextSelection(Rect position, GUIContent content, int controlID, int firstSelectedCharacter,
            int lastSelectedCharacter, bool drawSelectionAsComposition = false)
        {
            var arguments = new DrawArguments(position, content);
            var selection = new Selection
            {
                first = firstSelectedCharacter,
                last = lastSelectedCharacter,
                cursorColor = BlinkingCursorColor(),
                selectionColor = GUI.skin.settings.selectionColor,
            };
            Internal_DrawWithTextSelection(ref arguments, ref selection, position.Contains(Event.current.mousePosition),
                GUIUtility.hotControl == controlID, false, ShowsFocus(controlID), drawSelectionAsComposition);
        }

        public Vector2 GetCursorPixelPosition(Rect position, GUIContent content, int cursorStringIndex)
        {
            Apply();
            var arguments = new DrawArguments(position, content);
            return INTERNAL_CALL_Internal_GetCursorPixelPosition(ref arguments, cursorStringIndex);
        }

        public int GetCursorStringIndex(Rect position, GUIContent content, Vector2 cursorPixelPosition)
        {
            Apply();
            var arguments = new DrawArguments(position, content);
            return INTERNAL_CALL_Internal_GetCursorStringIndex(ref arguments, ref cursorPixelPosition);
        }

        /// <summary>The size that the content needs, padding included.</summary>
        public Vector2 CalcSize(GUIContent content) => Internal_CalcSize(content.text, content.image);

        public override string ToString() => $"GUIStyle '{name}'";

        /// <summary>Renews the engine's copy. The engine also calls it after loading a style.</summary>
        internal void Apply() => Internal_ApplyToCache();

        /// <summary>The font of styles that name none; null stands for the built-in font.</summary>
        [MethodImpl(InternalCall)]
        internal static extern void SetDefaultFont(Font font);

        private static bool ShowsFocus(int controlID) => GUIUtility.keyboardControl == controlID && showKeyboardFocus;

        private static Color BlinkingCursorColor()
        {
            GUISettings settings = GUI.skin.settings;
            double period = settings.cursorFlashSpeed;
            double phase = (Time.realtimeSinceStartup - Internal_GetCursorFlashOffset()) % period / period;
            return period == 0 || phase < 0.5 ? settings.cursorColor : Color.transparent;
        }

        private void Store(ref Vector2 field, Vector2 value)
        {
            field = value;
            Apply();
        }

        [MethodImpl(InternalCall)]
        private extern void Init();

        [MethodImpl(InternalCall)]
        private extern void Cleanup();

        [MethodImpl(InternalCall)]
        private extern void Internal_ApplyToCache();

        [MethodImpl(InternalCall)]
        private extern float Internal_GetLineHeight();

        [MethodImpl(InternalCall)]
        private extern Vector2 Internal_CalcSize(string text, Texture image);

        [MethodImpl(InternalCall)]
        private extern void Internal_Draw(
            ref DrawArguments arguments, bool isHover, bool isActive, bool on, bool hasKeyboardFocus);

        [MethodImpl(InternalCall)]
        private extern void Internal_DrawWithTextSelection(ref DrawArguments arguments, ref Selection selection,
            bool isHover, bool isActive, bool on, bool hasKeyboardFocus, bool drawSelectionAsComposition);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_CALL_Internal_DrawCursor(ref DrawArguments arguments, int index, ref Color color);

        [MethodImpl(InternalCall)]
        private extern Vector2 INTERNAL_CALL_Internal_GetCursorPixelPosition(ref DrawArguments arguments, int index);

        [MethodImpl(InternalCall)]
        private extern int INTERNAL_CALL_Internal_GetCursorStringIndex(ref DrawArguments arguments, ref Vector2 pixel);

        [MethodImpl(InternalCall)]
        private static extern float Internal_GetCursorFlashOffset();

        private struct DrawArguments
        {
            private readonly string text;
            private readonly Texture image;
            private readonly Rect position;

            public DrawArguments(Rect position, GUIContent content)
            {
                text = content.text;
                image = content.image;
                this.position = position;
            }
        }

        private struct Selection
        {
            public int first;
            public int last;
            public Color cursorColor;
            public Color selectionColor;
        }
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Immediate-mode controls, for use inside OnGUI. A control is a function that is called again for every event: it
    /// reacts to input, draws on repaint, and returns its value for the caller to keep. Positions are in pixels from
    /// the top left. A style that is left out is taken from the current skin.
    /// </summary>
    public static partial class GUI
    {
        // The control-ID hints, one for each kind of control.
        private static readonly int boxHint = "Box".GetHashCode();
        private static readonly int buttonHint = "Button".GetHashCode();
        private static readonly int repeatButtonHint = "RepeatButton".GetHashCode();
        private static readonly int toggleHint = "Toggle".GetHashCode();
        private static readonly int buttonGridHint = "ButtonGrid".GetHashCode();
        private static readonly int sliderHint = "Slider".GetHashCode();
        private static readonly int groupHint = "Group".GetHashCode();
        private static readonly int scrollViewHint = "ScrollView".GetHashCode();

        private static GUISkin currentSkin;
        private static Color tint = Color.white;
        private static Color backgroundTint = Color.white;
        private static Color contentTint = Color.white;
        private static bool isEnabled = true;
        private static string assignedTooltip = "";
        private static string passTooltip = "";

        /// <summary>Null selects the built-in skin, with which every OnGUI call begins.</summary>
        public static GUISkin skin
        {
            get
            {
                GUIUtility.CheckOnGUI();
                return currentSkin;
            }
            set
            {
                GUIUtility.CheckOnGUI();
                currentSkin = value ? value : GUIUtility.GetDefaultSkin();
                currentSkin.MakeCurrent();
            }
        }

        /// <summary>Tints everything that is drawn.</summary>
        public static Color color
        {
            get => tint;
            set => UpdateColors(value, backgroundTint, contentTint);
        }

        public static Color backgroundColor
        {
            get => backgroundTint;
            set => UpdateColors(tint, value, contentTint);
        }

        /// <summary>Tints texts and images.</summary>
        public static Color contentColor
        {
            get => contentTint;
            set => UpdateColors(tint, backgroundTint, value);
        }

        /// <summary>Set by any control whose value changed in this OnGUI call.</summary>
        public static bool changed { get; set; }

        /// <summary>While false, controls ignore input and are drawn faint.</summary>
        public static bool enabled
        {
            get => isEnabled;
            set
            {
                isEnabled = value;
                Internal_SetEnabled(value);
            }
        }

        /// <summary>This script's place among the others: lower is nearer the front.</summary>
        public static extern int depth
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public static Matrix4x4 matrix
        {
            get => GUIClip.GetMatrix();
            set => GUIClip.SetMatrix(value);
        }

        /// <summary>The tooltip of a hovered label that was drawn earlier in this call.</summary>
        public static string tooltip
        {
            get
            {
                if (mouseTooltip != "")
                    return mouseTooltip;
                return assignedTooltip != "" ? assignedTooltip : passTooltip;
            }
            set => passTooltip = assignedTooltip = mouseTooltip = value;
        }

        public static string mouseTooltip { get; private set; } = "";

        /// <summary>The screen rectangle of the label that the tooltip belongs to.</summary>
        public static Rect tooltipRect { get; set; }

        internal static extern bool usePageScrollbars
        {
            [MethodImpl(InternalCall)] get;
        }

        private static extern Material blitMaterial
        {
            [MethodImpl(InternalCall)] get;
        }

        private static extern Material blendMaterial
        {
            [MethodImpl(InternalCall)] get;
        }

        private static bool isRepaint => Event.current.type == EventType.Repaint;

        public static void SetNextControlName(string name) => GUIUtility.SetNextControlName(name);

        public static string GetNameOfFocusedControl() => GUIUtility.GetNameOfFocusedControl();

        public static void FocusControl(string name) => GUIUtility.FocusControl(name);

        public static void Label(Rect position, string text, GUIStyle style = null) =>
            Label(position, GUIContent.Temp(text), style);

        public static void Label(Rect position, Texture image, GUIStyle style = null) =>
            Label(position, GUIContent.Temp(image), style);

        public static void Label(Rect position, GUIContent content, GUIStyle style = null)
        {
            GUIUtility.CheckOnGUI();
            if (!isRepaint)
                return;

            (style ?? skin.label).Draw(position, content, false, false, false, false);
            bool hovered = ContainsMouse(position) && GUIClip.enabled && !isMouseCovered;
            if (hovered && !string.IsNullOrEmpty(content.tooltip))
            {
                mouseTooltip = passTooltip = content.tooltip;
                Vector2 corner = GUIUtility.GUIToScreenPoint(new Vector2(position.x, position.y));
                tooltipRect = new Rect(corner.x, corner.y, position.width, position.height);
            }
        }

        public static void Box(Rect position, string text, GUIStyle style = null) =>
            Box(position, GUIContent.Temp(text), style);

        public static void Box(Rect position, Texture image, GUIStyle style = null) =>
            Box(position, GUIContent.Temp(image), style);

        public static void Box(Rect position, GUIContent content, GUIStyle style = null)
        {
            GUIUtility.CheckOnGUI();
            int id = GUIUtility.GetControlID(boxHint, FocusType.Passive);
            if (isRepaint)
                (style ?? skin.box).Draw(position, content, id);
        }

        /// <summary>An aspect of 0 stands for the image's own width over height.</summary>
        public static void DrawTexture(Rect position, Texture image, ScaleMode scaleMode = ScaleMode.StretchToFill,
            bool alphaBlend = true, float imageAspect = 0f)
        {
            if (!isRepaint)
                return;
            if (imageAspect == 0f)
                imageAspect = (float)image.width / image.height;

            // A negative width or height mirrors the picture.
            float positionAspect = Mathf.Abs(position.width / position.height);
            var arguments = new Graphics.DrawTextureArguments
            {
                screenRect = position,
                texture = image,
                sourceRect = new Rect(0f, 0f, 1f, 1f),
                color = tint,
                material = alphaBlend ? blendMaterial : blitMaterial,
            };
            if (scaleMode == ScaleMode.ScaleAndCrop)
                arguments.sourceRect = NarrowToAspect(arguments.sourceRect, imageAspect, positionAspect);
            else if (scaleMode == ScaleMode.ScaleToFit)
                arguments.screenRect = NarrowToAspect(position, positionAspect, imageAspect);
            else if (scaleMode != ScaleMode.StretchToFill)
                return;
            Graphics.DrawTexture(ref arguments);
        }

        internal static void ResetState()
        {
            enabled = true;
            assignedTooltip = mouseTooltip = "";
            UpdateColors(Color.white, Color.white, Color.white);
        }

        internal static bool ContainsMouse(Rect position) => position.Contains(Event.current.mousePosition);

        /// <summary>A disabled control hears of no press, but keeps it from the scene behind the GUI.</summary>
        internal static void ShieldScene(Rect control)
        {
            if (!enabled && Event.current.rawType == EventType.MouseDown && GUIClip.enabled && ContainsMouse(control))
                GUIUtility.mouseUsed = true;
        }

        /// <summary>Makes the control the hot one and uses the event.</summary>
        internal static void CaptureMouse(int id)
        {
            GUIUtility.hotControl = id;
            Event.current.Use();
        }

        /// <summary>Lets the mouse go and uses the event, if the control is the hot one.</summary>
        internal static bool ReleaseMouse(int id)
        {
            if (GUIUtility.hotControl != id)
                return false;
            GUIUtility.hotControl = 0;
            Event.current.Use();
            return true;
        }

        [MethodImpl(InternalCall)]
        internal static extern void InitializeGUIClipTexture();

        [MethodImpl(InternalCall)]
        internal static extern void InternalRepaintEditorWindow();

        /// <summary>The largest centred part of a rectangle that has the wanted aspect.</summary>
        private static Rect NarrowToAspect(Rect rect, float aspect, float wanted)
        {
            if (wanted < aspect)
            {
                float across = wanted / aspect;
                return new Rect(rect.x + rect.width * (1f - across) * 0.5f, rect.y, across * rect.width, rect.height);
            }
            float down = aspect / wanted;
            return new Rect(rect.x, rect.y + rect.height * (1f - down) * 0.5f, rect.width, down * rect.height);
        }

        private static void UpdateColors(Color all, Color background, Color content)
        {
            tint = all;
            backgroundTint = background;
            contentTint = content;
            INTERNAL_CALL_Internal_UpdateColors(ref all, ref background, ref content);
        }

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Internal_UpdateColors(
            ref Color all, ref Color background, ref Color content);

        [MethodImpl(InternalCall)]
        private static extern void Internal_SetEnabled(bool value);
    }
}

namespace VexilEngine
{
    // Buttons, toggles and grids of buttons.
    public static partial class GUI
    {
        public static bool Button(Rect position, string text, GUIStyle style = null) =>
            Button(position, GUIContent.Temp(text), style);

        public static bool Button(Rect position, Texture image, GUIStyle style = null) =>
            Button(position, GUIContent.Temp(image), style);

        /// <summary>True on the release that completes a click.</summary>
        public static bool Button(Rect position, GUIContent content, GUIStyle style = null)
        {
            GUIUtility.CheckOnGUI();
            int id = GUIUtility.GetControlID(buttonHint, FocusType.Native, position);
            return DoClickable(position, id, content, style ?? skin.button, on: false);
        }

        public static bool RepeatButton(Rect position, string text, GUIStyle style = null) =>
            RepeatButton(position, GUIContent.Temp(text), style);

        public static bool RepeatButton(Rect position, Texture image, GUIStyle style = null) =>
            RepeatButton(position, GUIContent.Temp(image), style);

        /// <summary>True on every repaint while it is held, and on the release.</summary>
        public static bool RepeatButton(Rect position, GUIContent content, GUIStyle style = null) =>
            DoRepeatButton(position, content, style ?? skin.button, FocusType.Native);

        public static bool Toggle(Rect position, bool value, string text, GUIStyle style = null) =>
            Toggle(position, value, GUIContent.Temp(text), style);

        public static bool Toggle(Rect position, bool value, Texture image, GUIStyle style = null) =>
            Toggle(position, value, GUIContent.Temp(image), style);

        public static bool Toggle(Rect position, bool value, GUIContent content, GUIStyle style = null)
        {
            int id = GUIUtility.GetControlID(toggleHint, FocusType.Native, position);
            return DoToggle(position, id, value, content, style ?? skin.toggle);
        }

        public static int Toolbar(Rect position, int selected, string[] texts, GUIStyle style = null) =>
            Toolbar(position, selected, GUIContent.Temp(texts), style);

        public static int Toolbar(Rect position, int selected, Texture[] images, GUIStyle style = null) =>
            Toolbar(position, selected, GUIContent.Temp(images), style);

        /// <summary>A row of joined buttons.</summary>
        public static int Toolbar(Rect position, int selected, GUIContent[] contents, GUIStyle style = null)
        {
            style = style ?? skin.button;
            FindStyles(style, out GUIStyle first, out GUIStyle mid, out GUIStyle last);
            return DoButtonGrid(position, selected, new ButtonGrid(contents, contents.Length, style, first, mid, last));
        }

        public static int SelectionGrid(
            Rect position, int selected, string[] texts, int xCount, GUIStyle style = null) =>
            SelectionGrid(position, selected, GUIContent.Temp(texts), xCount, style);

        public static int SelectionGrid(
            Rect position, int selected, Texture[] images, int xCount, GUIStyle style = null) =>
            SelectionGrid(position, selected, GUIContent.Temp(images), xCount, style);

        public static int SelectionGrid(
            Rect position, int selected, GUIContent[] contents, int xCount, GUIStyle style = null)
        {
            style = style ?? skin.button;
            return DoButtonGrid(position, selected, new ButtonGrid(contents, xCount, style, style, style, style));
        }

        /// <summary>The style's Left, Mid and Right variants, as far as the skin has them.</summary>
        private static void FindStyles(GUIStyle style, out GUIStyle first, out GUIStyle mid, out GUIStyle last)
        {
            mid = skin.FindStyle(style.name + "Mid") ?? style;
            first = skin.FindStyle(style.name + "Left") ?? mid;
            last = skin.FindStyle(style.name + "Right") ?? mid;
        }

        private static bool DoRepeatButton(Rect position, GUIContent content, GUIStyle style, FocusType focusType)
        {
            GUIUtility.CheckOnGUI();
            int id = GUIUtility.GetControlID(repeatButtonHint, focusType, position);
            if (Event.current.rawType == EventType.MouseDrag)
                return false;

            bool held = isRepaint && enabled && GUIUtility.hotControl == id && ContainsMouse(position);
            return DoClickable(position, id, content, style, on: false) || held;
        }

        private static bool DoToggle(Rect position, int id, bool value, GUIContent content, GUIStyle style)
        {
            GUIUtility.CheckOnGUI();
            if (!DoClickable(position, id, content, style, on: value))
                return value;
            changed = true;
            return !value;
        }

        private static int DoButtonGrid(Rect position, int selected, ButtonGrid grid)
        {
            GUIUtility.CheckOnGUI();
            if (grid.Count == 0)
                return selected;

            int id = GUIUtility.GetControlID(buttonGridHint, FocusType.Native, position);
            if (isRepaint)
                grid.Draw(position, selected, id);
            if (!TrackPress(position, id))
                return selected;

            changed = true;
            return ButtonGrid.GetButtonGridMouseSelection(
                grid.CalcMouseRects(position), Event.current.mousePosition, findNearest: true);
        }

        /// <summary>Draws on repaint; true when a press that began inside also ends inside.</summary>
        private static bool DoClickable(Rect position, int id, GUIContent content, GUIStyle style, bool on)
        {
            if (isRepaint)
                style.Draw(position, content, id, on);
            return TrackPress(position, id) && ContainsMouse(position);
        }

        /// <summary>
        /// Holds the mouse from a press inside until its release; true on that release, wherever it is.
        /// </summary>
        private static bool TrackPress(Rect position, int id)
        {
            ShieldScene(position);
            EventType type = Event.current.GetTypeForControl(id);
            if (type == EventType.MouseDown && ContainsMouse(position))
                CaptureMouse(id);
            else if (type == EventType.MouseDrag && GUIUtility.hotControl == id)
                Event.current.Use();
            return type == EventType.MouseUp && ReleaseMouse(id);
        }
    }
}

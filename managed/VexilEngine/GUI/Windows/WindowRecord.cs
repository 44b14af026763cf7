namespace VexilEngine
{
    /// <summary>A declared window, with the GUI state of its declaration for when it runs.</summary>
    internal sealed class WindowRecord
    {
        private const int HintDistance = 486187739;

        public readonly int id;
        public readonly GUIContent title = new GUIContent();
        public readonly GUILayoutUtility.LayoutCache layout = new GUILayoutUtility.LayoutCache();
        public GUIStyle style;
        public WindowFunction func;
        public Rect rect;

        /// <summary>Lower is nearer the front.</summary>
        public int depth;

        /// <summary>Declared since the last layout event.</summary>
        public bool used;

        /// <summary>Reported as declared twice.</summary>
        public bool hasTwin;

        /// <summary>Dragged or resized since it was last declared.</summary>
        public bool moved;

        /// <summary>The declared size is imposed on the layout.</summary>
        public bool forceRect;

        /// <summary>Sets the hints of the window's controls far apart from those of any other.</summary>
        public readonly int hint;

        private GUISkin skin;
        private Color color;
        private Color backgroundColor;
        private Color contentColor;
        private bool enabled;

        public WindowRecord(int id, int depth)
        {
            this.id = id;
            this.depth = depth;
            hint = id * HintDistance;
        }

        /// <summary>The window whose function is running, or null.</summary>
        public static WindowRecord currentWindow { get; private set; }

        public Matrix4x4 matrix { get; private set; }

        public void SaveGUIState()
        {
            enabled = GUI.enabled;
            color = GUI.color;
            backgroundColor = GUI.backgroundColor;
            contentColor = GUI.contentColor;
            matrix = GUI.matrix;
            skin = GUI.skin;
        }

        public void ApplySavedGUIState()
        {
            GUI.color = color;
            GUI.backgroundColor = backgroundColor;
            GUI.contentColor = contentColor;
            GUI.matrix = matrix;
            GUI.skin = skin;
            GUI.enabled = enabled;
        }

        /// <summary>Runs the window's function for the current event, with IDs from the given list.</summary>
        public void Do(IDList idList)
        {
            GUIUtility.SelectIDList(idList);
            GUILayoutUtility.current = layout;
            currentWindow = this;
            GUIClip.Push(rect);
            GUIStyle.showKeyboardFocus = GUI.focusedWindow == id;
            try
            {
                func(id);
            }
            finally
            {
                GUIStyle.showKeyboardFocus = true;
                GUIClip.Pop();
                currentWindow = null;
            }
        }
    }
}

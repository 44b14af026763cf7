using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// The frame round each OnGUI call, and what gives controls an identity from one event to the next.
    /// </summary>
    public static partial class GUIUtility
    {
        private static readonly Dictionary<int, object> stateObjects = new Dictionary<int, object>();
        private static bool insideOnGUI;
        private static int skinMode;

        /// <summary>The control that holds the mouse; 0 for none.</summary>
        public static int hotControl { get; set; }

        /// <summary>
        /// Whether the GUI took the press that is under way or has ended in this frame. OnGUI can set it during a press.
        /// </summary>
        public static bool mouseUsed
        {
            get => hotControl != 0 || GetMouseUsed();
            set => SetMouseUsed(value);
        }

        /// <summary>The text that cut, copy and paste go through.</summary>
        public static extern string systemCopyBuffer
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>What an input method has composed but not yet typed.</summary>
        internal static extern string compositionString
        {
            [MethodImpl(InternalCall)] get;
        }

        internal static extern bool textFieldInput
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public static Vector2 textFieldCursorPos
        {
            get
            {
                INTERNAL_get_textFieldCursorPos(out Vector2 result);
                return result;
            }
            set => INTERNAL_set_textFieldCursorPos(ref value);
        }

        internal static int currentInstanceID { get; private set; }

        internal static IDList currentIDList { get; private set; }

        public static int GetControlID(FocusType focus) => GetControlID(0, focus);

        /// <summary>
        /// The hint tells kinds of control apart, so that IDs stay put when other controls come and go.
        /// </summary>
        public static int GetControlID(int hint, FocusType focus) => currentIDList.GetNext(hint, focus, null);

        public static int GetControlID(GUIContent content, FocusType focus) => GetControlID(content.hash, focus);

        public static int GetControlID(FocusType focus, Rect position) => GetControlID(0, focus, position);

        public static int GetControlID(int hint, FocusType focus, Rect position) =>
            currentIDList.GetNext(hint, focus, position);

        public static int GetControlID(GUIContent content, FocusType focus, Rect position) =>
            GetControlID(content.hash, focus, position);

        public static void SkipToControlID(int id) => currentIDList.SkipTo(id);

        /// <summary>What a control keeps between events; made anew when it has none of exactly that type.</summary>
        public static object GetStateObject(Type type, int controlID)
        {
            if (!stateObjects.TryGetValue(controlID, out object state) || state.GetType() != type)
                stateObjects[controlID] = state = Activator.CreateInstance(type);
            return state;
        }

        public static object QueryStateObject(Type type, int controlID) =>
            stateObjects.TryGetValue(controlID, out object state) && type.IsInstanceOfType(state) ? state : null;

        /// <summary>Leaves the rest of this OnGUI call.</summary>
        public static void ExitGUI() => throw new ExitGUIException();

        public static Vector2 GUIToScreenPoint(Vector2 point) => GUIClip.Unclip(point);

        public static Vector2 ScreenToGUIPoint(Vector2 point) => GUIClip.Clip(point);

        /// <summary>Turns all that is drawn from here on, by an angle in degrees.</summary>
        public static void RotateAroundPivot(float angle, Vector2 pivot) =>
            TransformAroundPivot(Quaternion.Euler(0f, 0f, angle), Vector3.one, pivot);

        public static void ScaleAroundPivot(Vector2 scale, Vector2 pivot) =>
            TransformAroundPivot(Quaternion.identity, new Vector3(scale.x, scale.y, 1f), pivot);

        internal static T GetState<T>(int controlID) where T : class => (T)GetStateObject(typeof(T), controlID);

        internal static GUISkin GetDefaultSkin() => GetBuiltinSkin(skinMode);

        internal static GUISkin GetBuiltinSkin(int mode) => Internal_LoadSkin(mode, typeof(GUISkin)) as GUISkin;

        internal static void CheckOnGUI()
        {
            if (!insideOnGUI)
                throw new ArgumentException("GUI functions can only be called from inside OnGUI.");
        }

        /// <summary>Called by the engine before each OnGUI call.</summary>
        internal static void BeginGUI(Event current, int mode, int instanceID, bool useGUILayout, IDList idList)
        {
            insideOnGUI = true;
            skinMode = mode;
            currentInstanceID = instanceID;
            GUI.skin = null;
            Event.current = current;
            GUI.tooltip = "";
            GUI.ResetState();
            GUIClip.Begin(current, current.type);
            SelectIDList(idList);
            GUILayoutUtility.current = idList.layout;
            if (useGUILayout)
                GUILayoutUtility.RestartOnLayoutEvent();
            GUI.changed = false;
        }

        /// <summary>Called by the engine after each OnGUI call that returned.</summary>
        internal static void EndGUI(bool useGUILayout, bool doWindows, IDList idList)
        {
            try
            {
                currentIDList = idList;
                if (useGUILayout)
                    GUILayoutUtility.LayoutOnLayoutEvent();
                if (doWindows)
                    GUI.EndWindows(GetInGameWindowsIDList());
                GUIClip.End(Event.current.type);
            }
            finally
            {
                LeaveFrame();
            }
        }

        /// <summary>
        /// Called by the engine after each OnGUI call that threw. False asks it to log the exception.
        /// </summary>
        internal static bool EndGUIFromException(Exception exception)
        {
            GUIClip.EndThroughException();
            LeaveFrame();
            return exception is ExitGUIException || exception?.InnerException is ExitGUIException;
        }

        /// <summary>Draws IDs from the start of the list.</summary>
        internal static void SelectIDList(IDList idList)
        {
            currentIDList = idList;
            idList.Reset(resetFocusList: Event.current.type == EventType.Layout);
        }

        [MethodImpl(InternalCall)]
        internal static extern IDList GetInGameWindowsIDList();

        [MethodImpl(InternalCall)]
        internal static extern void SetDidGUIWindowsEatLastEvent(bool value);

        private static void LeaveFrame()
        {
            Event.current = null;
            Internal_ExitGUI();
            insideOnGUI = false;
            currentIDList = null;
            GUI.ForgetOpenScrollViews();
        }

        private static void TransformAroundPivot(Quaternion rotation, Vector3 scale, Vector2 pivot)
        {
            // On the screen, so that the pivot stays where a matrix that was set before has put it.
            Vector3 point = GUIClip.Unclip(pivot);
            GUI.matrix = Matrix4x4.TRS(point, rotation, scale) * Matrix4x4.TRS(-point, Quaternion.identity, Vector3.one)
                * GUI.matrix;
        }

        [MethodImpl(InternalCall)]
        private static extern bool GetMouseUsed();

        [MethodImpl(InternalCall)]
        private static extern void SetMouseUsed(bool used);

        [MethodImpl(InternalCall)]
        private static extern Object Internal_LoadSkin(int mode, Type type);

        [MethodImpl(InternalCall)]
        private static extern void Internal_ExitGUI();

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_get_textFieldCursorPos(out Vector2 value);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_set_textFieldCursorPos(ref Vector2 value);
    }
}

using System.Collections.Generic;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    // The keyboard focus: who has it, and how names and the tab key move it.
    public static partial class GUIUtility
    {
        private static readonly Dictionary<string, NamedControl> namedControls = new Dictionary<string, NamedControl>();
        private static readonly Dictionary<int, string> latestNames = new Dictionary<int, string>();
        private static readonly Dictionary<int, Rect> controlRects = new Dictionary<int, Rect>();
        private static int focusedControl;
        private static string pendingControlName;
        private static ScrollViewState focusedScrollView;
        private static TabSearch tabSearch;

        /// <summary>The control with the keyboard focus; 0 for none. Setting it notifies both state objects.</summary>
        public static int keyboardControl
        {
            get => focusedControl;
            set
            {
                FocusListenerOf(focusedControl)?.OnLostFocus();
                focusedControl = value;
                SetKeyboardScriptInstanceID(currentInstanceID);
                FocusListenerOf(value)?.OnFocus();
            }
        }

        internal static void SetNextControlName(string name) => pendingControlName = name;

        internal static void FocusControl(string name)
        {
            if (namedControls.TryGetValue(name, out NamedControl control) && control.controlID != focusedControl)
                control.Apply();
        }

        internal static string GetNameOfFocusedControl()
        {
            bool named = latestNames.TryGetValue(focusedControl, out string name);
            return named && namedControls[name].controlID == focusedControl ? name : "";
        }

        internal static void TakePendingName(int controlID)
        {
            if (pendingControlName == null)
                return;

            namedControls[pendingControlName] = new NamedControl
            {
                windowID = WindowRecord.currentWindow?.id ?? GUI.NoWindow,
                controlID = controlID,
                instanceID = currentInstanceID,
            };
            latestNames[controlID] = pendingControlName;
            pendingControlName = null;
        }

        internal static void NoteControlForNavigation(int controlID, bool focusable, Rect? position)
        {
            if (focusable)
                tabSearch?.Visit(controlID);
            if (!position.HasValue)
                return;

            if (controlID == focusedControl)
                focusedScrollView = GUI.GetTopScrollView();
            controlRects[controlID] = position.Value;
        }

        /// <summary>Called by the engine before it delivers a tab key.</summary>
        internal static void BeginTabControlSearch() => tabSearch = new TabSearch();

        /// <summary>Called by the engine when no control used the tab key; the direction is 1 or -1.</summary>
        internal static void EndTabControlSearch(int direction)
        {
            if (tabSearch == null)
                Debug.LogError($"A tab search in direction {direction} ended without having begun.");
            else if (direction == 1)
                focusedControl = tabSearch.Next;
            else if (direction == -1)
                focusedControl = tabSearch.Previous;
            tabSearch = null;
        }

        /// <summary>Moves the focus within the current script on a tab key. Gives the focused control, or -1.</summary>
        internal static int HandleTabKey()
        {
            Event current = Event.current;
            if (!currentIDList.focusableIDs.Contains(focusedControl))
                return -1;
            if (current.type == EventType.KeyDown && current.keyCode == KeyCode.Tab)
                MoveKeyboardFocus(focusedControl, forward: !current.firstModifier, reportAtEdge: false);
            return focusedControl;
        }

        /// <summary>Moves the focus and scrolls the newly focused control into view.</summary>
        internal static void MoveNextAndScroll(bool forward)
        {
            int previous = focusedControl;
            MoveKeyboardFocus(previous, forward, reportAtEdge: true);
            if (focusedControl != previous && controlRects.TryGetValue(focusedControl, out Rect rect))
                focusedScrollView?.ScrollTo(rect);
        }

        /// <summary>At either end it wraps round, or tells the engine which way the focus wanted to leave.</summary>
        internal static void MoveKeyboardFocus(int currentID, bool forward, bool reportAtEdge)
        {
            List<int> ids = currentIDList.focusableIDs;
            int index = ids.IndexOf(currentID);
            if (index < 0 && !forward)
                index = ids.Count;
            index += forward ? 1 : -1;

            bool beyondEdge = index < 0 || index >= ids.Count;
            if (beyondEdge && reportAtEdge)
                SetKeyboardDirection(index < 0 ? -1 : 1);
            else if (ids.Count > 0)
                keyboardControl = ids[(index + ids.Count) % ids.Count];
        }

        internal static int Internal_GetKeyboardControl() => focusedControl;

        internal static void Internal_SetKeyboardControl(int controlID) => focusedControl = controlID;

        [MethodImpl(InternalCall)]
        internal static extern int GetKeyboardDirection();

        [MethodImpl(InternalCall)]
        internal static extern void SetKeyboardDirection(int direction);

        [MethodImpl(InternalCall)]
        internal static extern bool CurrentScriptHasKeyboardFocus();

        [MethodImpl(InternalCall)]
        internal static extern void SetHasKeyboardControl(bool value);

        [MethodImpl(InternalCall)]
        internal static extern void SetKeyboardScriptInstanceID(int instanceID);

        private static IFocusListener FocusListenerOf(int controlID) =>
            (IFocusListener)QueryStateObject(typeof(IFocusListener), controlID);
    }
}

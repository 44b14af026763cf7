using System;
using System.Runtime.ExceptionServices;

namespace VexilEngine
{
    // A script only declares its windows. The engine runs them as one layer: BeginWindows gives an input event to the
    // one window that it is meant for, and EndWindows lays out and draws them all.
    public static partial class GUI
    {
        internal const int NoWindow = -1;

        private static readonly Rect WholeWindow = new Rect(0f, 0f, 10000f, 10000f);

        /// <summary>The window under the mouse, until all that it may cover is drawn.</summary>
        private static WindowRecord coveringWindow;

        /// <summary>The first exception out of a window's function while they are all laid out or drawn.</summary>
        private static ExceptionDispatchInfo windowFailure;

        internal static int focusedWindow { get; private set; } = NoWindow;

        /// <summary>Whether a control that is being drawn may light up under the mouse.</summary>
        internal static bool isMouseFree => GUIUtility.hotControl == 0 && !isMouseCovered;

        /// <summary>Whether a window lies between the mouse and what is being drawn.</summary>
        private static bool isMouseCovered => coveringWindow != null && coveringWindow != WindowRecord.currentWindow;

        public static Rect Window(int id, Rect clientRect, WindowFunction func, string text, GUIStyle style = null) =>
            Window(id, clientRect, func, GUIContent.Temp(text), style);

        public static Rect Window(int id, Rect clientRect, WindowFunction func, Texture image, GUIStyle style = null) =>
            Window(id, clientRect, func, GUIContent.Temp(image), style);

        /// <summary>
        /// Declares a window for this frame. Gives its rectangle, which a drag may have moved. No window of any script
        /// may have the same ID.
        /// </summary>
        public static Rect Window(
            int id, Rect clientRect, WindowFunction func, GUIContent title, GUIStyle style = null) =>
            DoWindow(id, clientRect, func, title, style ?? skin.window, forceRect: true);

        public static void DragWindow() => DragWindow(WholeWindow);

        /// <summary>Inside a window's function: lets the user move the window by that area.</summary>
        public static void DragWindow(Rect position)
        {
            GUIUtility.CheckOnGUI();
            WindowRecord window = WindowRecord.currentWindow;
            if (window == null)
            {
                Debug.LogError("DragWindow can only be called from inside a window's function.");
                return;
            }

            int id = GUIUtility.GetControlID(FocusType.Passive);
            DragWindowState state = GUIUtility.GetState<DragWindowState>(id);
            Vector2 mouse = GUIClip.GetAbsoluteMousePosition();
            EventType type = Event.current.GetTypeForControl(id);
            if (type == EventType.MouseDown && ContainsMouse(position) && GUIUtility.hotControl == 0)
            {
                CaptureMouse(id);
                Vector2 corner = window.matrix.MultiplyPoint(new Vector3(window.rect.x, window.rect.y, 0f));
                state.dragStartPos = mouse - corner;
                state.dragStartRect = window.rect;
            }
            else if (type == EventType.MouseDrag && GUIUtility.hotControl == id)
            {
                Vector3 moved = window.matrix.inverse.MultiplyPoint(mouse - state.dragStartPos);
                window.rect = new Rect(moved.x, moved.y, state.dragStartRect.width, state.dragStartRect.height);
                window.moved = true;
                Event.current.Use();
            }
            else if (type == EventType.MouseUp)
            {
                ReleaseMouse(id);
            }
        }

        public static void BringWindowToFront(int windowID)
        {
            GUIUtility.CheckOnGUI();
            WindowList.current.BringToFront(WindowList.current.Get(windowID));
        }

        public static void BringWindowToBack(int windowID)
        {
            GUIUtility.CheckOnGUI();
            WindowList.current.BringToBack(WindowList.current.Get(windowID));
        }

        public static void FocusWindow(int windowID)
        {
            GUIUtility.CheckOnGUI();
            focusedWindow = windowID;
        }

        public static void UnfocusWindow() => FocusWindow(NoWindow);

        internal static Rect DoWindow(
            int id, Rect clientRect, WindowFunction func, GUIContent title, GUIStyle style, bool forceRect)
        {
            GUIUtility.CheckOnGUI();
            WindowRecord window = WindowList.current.FindOrAdd(id);
            if (window.used && !window.hasTwin && Event.current.type == EventType.Layout)
            {
                Debug.LogError($"Several GUI windows have the ID {id}, so only one of them is shown.");
                window.hasTwin = true;
            }
            if (!window.moved)
                window.rect = clientRect;
            window.moved = false;
            window.used = true;
            window.style = style;
            window.func = func;
            window.forceRect = forceRect;
            window.title.text = title.text;
            window.title.image = title.image;
            window.title.tooltip = title.tooltip;
            window.SaveGUIState();
            return window.rect;
        }

        /// <summary>Called by the engine, in a GUI frame of the windows' own.</summary>
        internal static void BeginWindows(IDList idList, int ownerID)
        {
            WindowList.Select(ownerID);
            WindowRecord target = ChooseTargetWindow();
            if (target == null)
                return;

            GUIUtility.SetDidGUIWindowsEatLastEvent(true);
            target.ApplySavedGUIState();
            target.Do(idList);
        }

        /// <summary>Ends the OnGUI call of the script that lies just behind the windows.</summary>
        internal static void EndWindows(IDList idList)
        {
            ResetState();
            if (Event.current.type == EventType.Layout)
                LayOutWindows(idList);
            else if (isRepaint)
                DrawWindows(idList);
            ThrowWindowFailure();
        }

        private static WindowRecord ChooseTargetWindow()
        {
            switch (Event.current.type)
            {
                case EventType.Repaint:
                    coveringWindow = FindWindowUnderMouse();
                    return null;
                case EventType.Layout:
                    WindowList.current.MarkAllUnused();
                    return null;
                case EventType.MouseDown:
                    WindowRecord pressed = FindWindowUnderMouse();
                    focusedWindow = pressed?.id ?? NoWindow;
                    WindowList.current.BringToFront(pressed);
                    return pressed;
                case EventType.MouseUp:
                case EventType.MouseDrag:
                    return GUIUtility.hotControl == 0 ? FindWindowUnderMouse() : WindowList.current.Find(focusedWindow);
                case EventType.DragUpdated:
                case EventType.DragPerform:
                case EventType.DragExited:
                    return FindWindowUnderMouse();
                default:
                    return WindowList.current.Find(focusedWindow);
            }
        }

        private static WindowRecord FindWindowUnderMouse()
        {
            foreach (WindowRecord window in WindowList.current.SortedWindowList())
            {
                matrix = window.matrix;
                if (ContainsMouse(window.rect))
                    return window;
            }
            return null;
        }

        private static void LayOutWindows(IDList idList)
        {
            WindowList.current.DropUnused();
            foreach (WindowRecord window in WindowList.current.SortedWindowList())
            {
                GUILayoutOption[] size = { GUILayout.Width(window.rect.width), GUILayout.Height(window.rect.height) };
                GUILayoutUtility.BeginWindow(window, window.forceRect ? size : null);
                window.ApplySavedGUIState();
                RunWindow(window, idList);
                GUILayoutUtility.Layout();
            }
        }

        private static void DrawWindows(IDList idList)
        {
            WindowRecord[] windows = WindowList.current.SortedWindowList();
            for (int i = windows.Length - 1; i >= 0; i--)
            {
                WindowRecord window = windows[i];
                window.ApplySavedGUIState();
                bool hovered = window == coveringWindow;
                if (window.style != GUIStyle.none)
                    window.style.Draw(window.rect, window.title, hovered, false, focusedWindow == window.id, false);
                RunWindow(window, idList);
            }
            coveringWindow = null;
        }

        /// <summary>An exception ends only this window. It is thrown again once the others are through.</summary>
        private static void RunWindow(WindowRecord window, IDList idList)
        {
            try
            {
                window.Do(idList);
            }
            catch (Exception exception)
            {
                GUIClip.Restart();
                windowFailure = windowFailure ?? ExceptionDispatchInfo.Capture(exception);
            }
        }

        private static void ThrowWindowFailure()
        {
            ExceptionDispatchInfo failure = windowFailure;
            windowFailure = null;
            failure?.Throw();
        }
    }
}

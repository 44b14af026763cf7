using System;
using System.Collections.Generic;
using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Hands out one script's control IDs. The same controls, asked for in the same order, get the same IDs in every
    /// event.
    /// </summary>
    internal sealed class IDList
    {
        /// <summary>The controls that accept the keyboard focus, collected during a key-down event.</summary>
        public readonly List<int> focusableIDs = new List<int>();

        /// <summary>The script's layout, which goes with it.</summary>
        public readonly GUILayoutUtility.LayoutCache layout = new GUILayoutUtility.LayoutCache();

        // The engine sets it, and clears it when the script is destroyed.
        private IntPtr m_NativePtr;

        private IDList() { }

        /// <summary>The next control's ID, or -1 once the event has been used.</summary>
        public int GetNext(int hint, FocusType focusType, Rect? position)
        {
            Event current = Event.current;
            if (current.type == EventType.Used)
                return -1;

            // All windows share a list, and none may come upon the controls of another.
            if (WindowRecord.currentWindow != null)
                hint += WindowRecord.currentWindow.hint;
            int id = CalculateNextFromHintList(m_NativePtr, hint);
            GUIUtility.TakePendingName(id);
            if (current.rawType == EventType.KeyDown && GUI.enabled)
            {
                bool focusable = focusType != FocusType.Native && focusType != FocusType.Passive;
                if (focusable)
                    focusableIDs.Add(id);
                GUIUtility.NoteControlForNavigation(id, focusable, position);
            }
            return id;
        }

        public void Reset(bool resetFocusList)
        {
            ResetIdx(m_NativePtr);
            if (resetFocusList)
                focusableIDs.Clear();
        }

        public void SkipTo(int id) => Internal_SkipToControlID(m_NativePtr, id);

        [MethodImpl(InternalCall)]
        private static extern void ResetIdx(IntPtr list);

        [MethodImpl(InternalCall)]
        private static extern int CalculateNextFromHintList(IntPtr list, int hint);

        [MethodImpl(InternalCall)]
        private static extern void Internal_SkipToControlID(IntPtr list, int id);
    }
}

using System;
using System.Runtime.InteropServices;

namespace VexilEngine
{
    /// <summary>One input, layout or repaint event. The fields mirror the engine's record.</summary>
    [StructLayout(LayoutKind.Sequential, Pack = 4)]
    public sealed class Event
    {
        private EventType m_Type;
        private Vector2 m_MousePosition;
        private Vector2 m_Delta;
        private int m_Button;
        private EventModifiers m_Modifiers;
        private float m_Pressure;
        private int m_ClickCount;
        private char m_Character;
        private short m_KeyCode;
        private IntPtr m_CommandName;

        /// <summary>The event of the running OnGUI call; null outside one.</summary>
        public static Event current { get; set; }

        public EventType rawType => m_Type;

        /// <summary>Ignore where the current event's input must not reach disabled or clipped controls.</summary>
        public EventType type
        {
            get => ReferenceEquals(this, current) && IsFilteredOut() ? EventType.Ignore : m_Type;
            set => m_Type = value;
        }

        /// <summary>In the coordinates of the innermost group, with y down.</summary>
        public Vector2 mousePosition
        {
            get => m_MousePosition;
            internal set => m_MousePosition = value;
        }

        public Vector2 delta => m_Delta;

        public EventModifiers modifiers
        {
            get => m_Modifiers;
            set => m_Modifiers = value;
        }

        /// <summary>Whether shift is held.</summary>
        public bool firstModifier => (m_Modifiers & EventModifiers.Shift) != 0;

        public char character
        {
            get => m_Character;
            set => m_Character = value;
        }

        public KeyCode keyCode
        {
            get => (KeyCode)m_KeyCode;
            set => m_KeyCode = unchecked((short)value);
        }

        public bool isKey => m_Type == EventType.KeyDown || m_Type == EventType.KeyUp;

        public bool isMouse => m_Type >= EventType.MouseDown && m_Type <= EventType.MouseDrag;

        /// <summary>
        /// A key-down event from a text such as "#left": # is shift, ^ control, &amp; alt and % command.
        /// </summary>
        public static Event KeyboardEvent(string key) => KeyBindingParser.Parse(key);

        /// <summary>
        /// Like <see cref="type"/>, but the control that holds the mouse also hears of it outside the clip.
        /// </summary>
        public EventType GetTypeForControl(int controlID)
        {
            if (GUIUtility.hotControl == 0)
                return type;
            if (m_Type >= EventType.Repaint)
                return m_Type;
            if (!GUI.enabled)
                return EventType.Ignore;

            bool addressed =
                controlID == GUIUtility.hotControl || (!isMouse && controlID == GUIUtility.keyboardControl);
            return addressed || GUIClip.enabled ? m_Type : EventType.Ignore;
        }

        /// <summary>Consumes the event, so that later controls ignore it.</summary>
        public void Use() => m_Type = EventType.Used;

        public override bool Equals(object other)
        {
            if (ReferenceEquals(this, other))
                return true;
            if (!(other is Event that) || type != that.type || m_Modifiers != that.m_Modifiers)
                return false;
            return isKey ? m_KeyCode == that.m_KeyCode : isMouse && m_MousePosition == that.m_MousePosition;
        }

        public override int GetHashCode()
        {
            int hash = 1;
            if (isKey)
                hash = unchecked((ushort)m_KeyCode);
            else if (isMouse)
                hash = m_MousePosition.GetHashCode();
            return unchecked(hash * 37) | (int)m_Modifiers;
        }

        public override string ToString()
        {
            if (isKey && m_Character != 0)
                return $"Event: {type}, character: {(int)m_Character}, modifiers: {modifiers}, key: {keyCode}";
            if (isKey)
                return $"Event: {type}, modifiers: {modifiers}, key: {keyCode}";
            return isMouse ? $"Event: {type}, position: {mousePosition}, modifiers: {modifiers}" : $"Event: {type}";
        }

        private bool IsFilteredOut()
        {
            if (!GUI.enabled)
                return m_Type != EventType.Repaint && m_Type != EventType.Layout && m_Type != EventType.Used;

            bool aimed = m_Type == EventType.MouseDown || m_Type == EventType.MouseUp
                || m_Type == EventType.DragUpdated || m_Type == EventType.DragPerform;
            return aimed && !GUIClip.enabled;
        }
    }
}

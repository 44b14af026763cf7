namespace VexilEngine
{
    /// <summary>What an OnGUI call is about.</summary>
    public enum EventType
    {
        MouseDown = 0,
        MouseUp = 1,
        MouseMove = 2,
        MouseDrag = 3,
        KeyDown = 4,
        KeyUp = 5,
        ScrollWheel = 6,
        Repaint = 7,
        Layout = 8,
        DragUpdated = 9,
        DragPerform = 10,

        /// <summary>The event is not meant for the controls that read it now.</summary>
        Ignore = 11,

        /// <summary>A control has consumed the event.</summary>
        Used = 12,

        DragExited = 15,
    }
}

namespace VexilEngine
{
    /// <summary>What a window drag remembers.</summary>
    internal sealed class DragWindowState
    {
        /// <summary>From the window's corner to the mouse, on the screen.</summary>
        public Vector2 dragStartPos;

        public Rect dragStartRect;
    }
}

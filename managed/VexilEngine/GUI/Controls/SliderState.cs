namespace VexilEngine
{
    /// <summary>What a slider remembers of a drag.</summary>
    internal sealed class SliderState
    {
        /// <summary>The mouse's position along the track when the drag began.</summary>
        public float dragStartPos;

        public float dragStartValue;
        public bool isDragging;
    }
}

namespace VexilEngine
{
    /// <summary>What a layout entry asks for, and what it is given, along one axis.</summary>
    internal sealed class LayoutExtent
    {
        public float min;

        /// <summary>0 in a group that no option has limited.</summary>
        public float max;

        /// <summary>
        /// The entry's share of spare room: 0 or 1, or in a group the number of stretching descendants.
        /// </summary>
        public int stretch;

        public float position;
        public float size;

        public void Fix(float value)
        {
            min = max = value;
            stretch = 0;
        }

        public void SetMin(float value)
        {
            min = value;
            max = Mathf.Max(max, min);
        }

        public void SetMax(float value)
        {
            max = value;
            min = Mathf.Min(min, max);
            stretch = 0;
        }

        public override string ToString() => $"{position}-{position + size} [{min}, {max}]{(stretch != 0 ? "+" : "")}";
    }
}

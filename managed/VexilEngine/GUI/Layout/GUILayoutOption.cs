namespace VexilEngine
{
    /// <summary>One constraint on a layout entry.</summary>
    public sealed class GUILayoutOption
    {
        internal readonly Type type;

        /// <summary>Pixels for a size or spacing; 0 or 1 for a stretch flag.</summary>
        internal readonly float value;

        internal GUILayoutOption(Type type, float value)
        {
            this.type = type;
            this.value = value;
        }

        internal enum Type
        {
            fixedWidth = 0,
            fixedHeight = 1,
            minWidth = 2,
            maxWidth = 3,
            minHeight = 4,
            maxHeight = 5,
            stretchWidth = 6,
            stretchHeight = 7,
            spacing = 13,
        }
    }
}

namespace VexilEngine
{
    /// <summary>Picks the horizontal or the vertical half of things, so that both passes share one algorithm.</summary>
    internal struct LayoutAxis
    {
        public static readonly LayoutAxis Horizontal = new LayoutAxis(false);
        public static readonly LayoutAxis Vertical = new LayoutAxis(true);

        public readonly bool isVertical;

        private LayoutAxis(bool isVertical) => this.isVertical = isVertical;

        public LayoutExtent ExtentOf(GUILayoutEntry entry) => isVertical ? entry.height : entry.width;

        public int Leading(RectOffset offset) => isVertical ? offset.top : offset.left;

        public int Trailing(RectOffset offset) => isVertical ? offset.bottom : offset.right;

        public float FixedSize(GUIStyle style) => isVertical ? style.fixedHeight : style.fixedWidth;

        public bool Stretches(GUIStyle style) => isVertical ? style.stretchHeight : style.stretchWidth;

        public void SetEdges(RectOffset offset, int leading, int trailing)
        {
            if (isVertical)
            {
                offset.top = leading;
                offset.bottom = trailing;
            }
            else
            {
                offset.left = leading;
                offset.right = trailing;
            }
        }

        public void Measure(GUILayoutEntry entry)
        {
            if (isVertical)
                entry.CalcHeight();
            else
                entry.CalcWidth();
        }

        public void Place(GUILayoutEntry entry, float position, float size)
        {
            if (isVertical)
                entry.SetVertical(position, size);
            else
                entry.SetHorizontal(position, size);
        }
    }
}

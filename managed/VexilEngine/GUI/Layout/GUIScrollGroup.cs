namespace VexilEngine
{
    /// <summary>
    /// A group that asks for little room, and lays its entries out at their own size behind scrollbars.
    /// </summary>
    internal sealed class GUIScrollGroup : GUILayoutGroup
    {
        private const float SmallestView = 32f;

        public GUIStyle horizontalScrollbar;
        public GUIStyle verticalScrollbar;
        public bool horizontalScrollAllowed = true;
        public bool horizontalBarShown;
        public bool verticalBarShown;
        public float contentWidth;
        public float contentHeight;

        private float measuredMinWidth;
        private float measuredMaxWidth;
        private float measuredMinHeight;
        private float measuredMaxHeight;

        private float BarWidth => verticalScrollbar.fixedWidth + verticalScrollbar.margin.left;

        private float BarHeight => horizontalScrollbar.fixedHeight + horizontalScrollbar.margin.top;

        public override void CalcWidth()
        {
            float wantedMin = width.min, wantedMax = width.max;
            if (horizontalScrollAllowed)
                width.min = width.max = 0f;
            base.CalcWidth();
            measuredMinWidth = width.min;
            measuredMaxWidth = width.max;
            width.min = Mathf.Min(width.min, SmallestView);
            if (horizontalScrollAllowed)
                RestoreLimits(width, wantedMin, wantedMax);
        }

        public override void CalcHeight()
        {
            float wantedMin = height.min, wantedMax = height.max;
            height.min = height.max = 0f;
            base.CalcHeight();
            measuredMinHeight = height.min;
            measuredMaxHeight = height.max;
            float bar = horizontalBarShown ? BarHeight : 0f;
            height.min = Mathf.Min(height.min + bar, SmallestView);
            height.max += bar;
            RestoreLimits(height, wantedMin, wantedMax);
        }

        public override void SetHorizontal(float x, float size)
        {
            float room = verticalBarShown ? size - BarWidth : size;
            horizontalBarShown = horizontalScrollAllowed && room < measuredMinWidth;
            if (horizontalScrollAllowed)
            {
                width.min = measuredMinWidth;
                width.max = measuredMaxWidth;
            }
            contentWidth = horizontalBarShown ? measuredMinWidth : room;
            base.SetHorizontal(x, contentWidth);
            width.size = size;
        }

        public override void SetVertical(float y, float size)
        {
            float room = horizontalBarShown ? size - BarHeight : size;
            bool scrolls = room < measuredMinHeight;
            if (scrolls && !horizontalBarShown && !verticalBarShown)
            {
                // The vertical bar takes some of the width, which may change the entries' heights.
                float fullWidth = width.size;
                SetHorizontal(width.position, Mathf.Max(fullWidth - BarWidth, measuredMinWidth));
                CalcHeight();
                width.size = fullWidth;
            }
            if (!scrolls)
            {
                height.min = measuredMinHeight;
                height.max = measuredMaxHeight;
            }
            contentHeight = scrolls ? measuredMinHeight : room;
            base.SetVertical(y, contentHeight);
            height.size = size;
        }

        private static void RestoreLimits(LayoutExtent extent, float min, float max)
        {
            if (min != 0f)
                extent.min = min;
            if (max != 0f)
            {
                extent.max = max;
                extent.stretch = 0;
            }
        }
    }
}

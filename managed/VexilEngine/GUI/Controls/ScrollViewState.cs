namespace VexilEngine
{
    /// <summary>What a scroll view keeps between events.</summary>
    internal sealed class ScrollViewState
    {
        public Rect position;

        /// <summary>The part of the view that shows when nothing is scrolled.</summary>
        public Rect visibleRect;

        public Vector2 scrollPosition;

        /// <summary>The <see cref="GUIClip.origin"/> of the view's contents.</summary>
        public Vector2 origin;

        /// <summary>The scroll position was changed here and must replace the caller's.</summary>
        public bool apply;

        /// <summary>Scrolls just far enough to bring a rectangle of the contents into view.</summary>
        public void ScrollTo(Rect target)
        {
            Rect shown = visibleRect;
            shown.x += scrollPosition.x;
            shown.y += scrollPosition.y;
            scrollPosition.x += Overhang(target.xMax - shown.xMax) - Overhang(shown.x - target.x);
            scrollPosition.y += Overhang(target.yMax - shown.yMax) - Overhang(shown.y - target.y);
            apply = true;
        }

        private static float Overhang(float distance) => Mathf.Max(distance, 0f);
    }
}

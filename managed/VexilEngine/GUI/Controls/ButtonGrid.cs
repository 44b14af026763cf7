namespace VexilEngine
{
    /// <summary>The geometry and drawing of a toolbar or selection grid, for the length of one call.</summary>
    internal struct ButtonGrid
    {
        private const float MaxSquaredDistance = 1e7f;

        private readonly GUIContent[] contents;
        private readonly int xCount;
        private readonly GUIStyle style;
        private readonly GUIStyle first;
        private readonly GUIStyle mid;
        private readonly GUIStyle last;

        public ButtonGrid(
            GUIContent[] contents, int xCount, GUIStyle style, GUIStyle first, GUIStyle mid, GUIStyle last)
        {
            this.contents = contents;
            this.xCount = xCount;
            this.style = style;
            this.first = first;
            this.mid = mid;
            this.last = last;
        }

        public int Count => contents.Length;

        /// <summary>The element under the mouse; else the nearest one, or -1.</summary>
        public static int GetButtonGridMouseSelection(Rect[] rects, Vector2 mouse, bool findNearest)
        {
            for (int i = 0; i < rects.Length; i++)
            {
                if (rects[i].Contains(mouse))
                    return i;
            }

            int nearest = -1;
            float nearestDistance = MaxSquaredDistance;
            for (int i = 0; findNearest && i < rects.Length; i++)
            {
                Rect r = rects[i];
                var closest = new Vector2(Mathf.Clamp(mouse.x, r.x, r.xMax), Mathf.Clamp(mouse.y, r.y, r.yMax));
                float distance = (mouse - closest).squaredMagnitude;
                if (distance < nearestDistance)
                {
                    nearest = i;
                    nearestDistance = distance;
                }
            }
            return nearest;
        }

        /// <summary>The elements' rectangles, with their left and right edges on whole pixels.</summary>
        public Rect[] CalcMouseRects(Rect position)
        {
            int rows = (Count + xCount - 1) / xCount;
            int rowGap = Mathf.Max(style.margin.top, style.margin.bottom);
            float width =
                style.fixedWidth != 0f ? style.fixedWidth : (position.width - CalcTotalHorizSpacing()) / xCount;
            float height = style.fixedHeight != 0f ? style.fixedHeight : (position.height - rowGap * (rows - 1)) / rows;

            var rects = new Rect[Count];
            float x = position.x, y = position.y;
            for (int i = 0; i < Count; i++)
            {
                rects[i] = new Rect(Mathf.Round(x), y, Mathf.Round(x + width) - Mathf.Round(x), height);
                x += width + Gap(StyleOf(i), StyleOf(i + 1));
                if ((i + 1) % xCount == 0)
                {
                    x = position.x;
                    y += height + rowGap;
                }
            }
            return rects;
        }

        public void Draw(Rect position, int selected, int id)
        {
            GUIClip.Push(position);
            var local = new Rect(0f, 0f, position.width, position.height);
            Rect[] rects = CalcMouseRects(local);
            bool hot = GUIUtility.hotControl == id;
            bool mouseFree = GUI.isMouseFree;
            int over = GetButtonGridMouseSelection(rects, Event.current.mousePosition, findNearest: hot);
            int hovered = hot || (mouseFree && GUIClip.enabled) ? over : -1;

            for (int i = 0; i < Count; i++)
            {
                if (i != selected)
                    StyleOf(i).Draw(rects[i], contents[i], i == hovered, hot && GUI.enabled, false, false);
            }
            // The selected element goes last, over the edges of its neighbours.
            if (selected >= 0 && selected < Count)
            {
                bool active = hot || (selected == over && mouseFree);
                StyleOf(selected).Draw(rects[selected], contents[selected], selected == hovered, active, true, false);
            }
            GUIClip.Pop();
        }

        private static int Gap(GUIStyle left, GUIStyle right) => Mathf.Max(left.margin.right, right.margin.left);

        private int CalcTotalHorizSpacing()
        {
            if (xCount < 2)
                return 0;
            return xCount == 2 ? Gap(first, last) : Gap(first, mid) + Gap(mid, last) + Gap(mid, mid) * (xCount - 3);
        }

        private GUIStyle StyleOf(int index)
        {
            if (Count == 1)
                return style;
            if (index == 0)
                return first;
            return index == Count - 1 ? last : mid;
        }
    }
}

using System.Collections.Generic;
using System.Text;

namespace VexilEngine
{
    /// <summary>Stacks its entries along one axis and fits each of them across the other.</summary>
    internal class GUILayoutGroup : GUILayoutEntry
    {
        public readonly List<GUILayoutEntry> entries = new List<GUILayoutEntry>();
        public bool isVertical = true;

        /// <summary>Places the entries from 0 instead of from the group's own position.</summary>
        public bool placeFromZero;

        /// <summary>Extra room between one entry and the next.</summary>
        public float spacing;

        public int windowID = GUI.NoWindow;

        /// <summary>The group is laid out in the rectangle of that window, and resizes it to fit.</summary>
        public bool isWindow;

        /// <summary>The entry that a later event reads back next.</summary>
        public int cursor;

        private readonly RectOffset groupMargin = new RectOffset();
        private readonly Contents contentsX = new Contents();
        private readonly Contents contentsY = new Contents();

        public GUILayoutGroup() : base(0f, 0f, 0f, 0f, GUIStyle.none) { }

        public override RectOffset margin => groupMargin;

        public void ResetCursor() => cursor = 0;

        public override void CalcWidth() => Measure(LayoutAxis.Horizontal, contentsX);

        public override void CalcHeight() => Measure(LayoutAxis.Vertical, contentsY);

        public override void SetHorizontal(float x, float size)
        {
            base.SetHorizontal(x, size);
            Place(LayoutAxis.Horizontal, contentsX);
        }

        public override void SetVertical(float y, float size)
        {
            base.SetVertical(y, size);
            Place(LayoutAxis.Vertical, contentsY);
        }

        public override string ToString()
        {
            var text = new StringBuilder(base.ToString()).Append(" {");
            foreach (GUILayoutEntry entry in entries)
                text.Append(("\n" + entry).Replace("\n", "\n    "));
            return text.Append("\n}").ToString();
        }

        protected override void ApplyStyleSettings(GUIStyle newStyle)
        {
            base.ApplyStyleSettings(newStyle);
            LayoutAxis.Horizontal.SetEdges(groupMargin, newStyle.margin.left, newStyle.margin.right);
            LayoutAxis.Vertical.SetEdges(groupMargin, newStyle.margin.top, newStyle.margin.bottom);
        }

        protected override void ApplyOption(GUILayoutOption option)
        {
            base.ApplyOption(option);
            switch (option.type)
            {
                case GUILayoutOption.Type.fixedWidth:
                case GUILayoutOption.Type.minWidth:
                case GUILayoutOption.Type.maxWidth:
                    contentsY.keepMarginsInside = true;
                    break;
                case GUILayoutOption.Type.fixedHeight:
                case GUILayoutOption.Type.minHeight:
                case GUILayoutOption.Type.maxHeight:
                    contentsX.keepMarginsInside = true;
                    break;
                case GUILayoutOption.Type.spacing:
                    spacing = option.value;
                    break;
            }
        }

        private void Measure(LayoutAxis axis, Contents contents)
        {
            LayoutExtent own = axis.ExtentOf(this);
            int leadingPad = axis.Leading(style.padding), trailingPad = axis.Trailing(style.padding);
            if (entries.Count == 0)
            {
                own.min = own.max = leadingPad + trailingPad;
                return;
            }

            contents.Clear();
            foreach (GUILayoutEntry entry in entries)
            {
                axis.Measure(entry);
                contents.stretchCount += axis.ExtentOf(entry).stretch;
            }
            if (axis.isVertical == isVertical)
                MeasureStacked(axis, contents);
            else
                MeasureSideBySide(axis, contents);

            // An invisible group hands the outer margins of its entries up as its own.
            int padding = 0;
            if (style == GUIStyle.none && !contents.keepMarginsInside)
            {
                axis.SetEdges(groupMargin, contents.leadingMargin, contents.trailingMargin);
            }
            else
            {
                padding += Mathf.Max(leadingPad, contents.leadingMargin);
                padding += Mathf.Max(trailingPad, contents.trailingMargin);
            }

            bool limited = own.max != 0f;
            own.stretch = limited ? 0 : own.stretch + contents.stretchCount + (axis.Stretches(style) ? 1 : 0);
            if (!limited)
                own.max = contents.max + padding;
            own.SetMin(Mathf.Max(own.min, contents.min + padding));
            if (axis.FixedSize(style) != 0f)
                own.Fix(axis.FixedSize(style));
        }

        private void MeasureStacked(LayoutAxis axis, Contents contents)
        {
            GUILayoutEntry previous = null;
            float gaps = -spacing;
            foreach (GUILayoutEntry entry in entries)
            {
                contents.min += axis.ExtentOf(entry).min;
                contents.max += axis.ExtentOf(entry).max;
                if (entry.IsSpace)
                    continue;
                gaps += spacing + Gap(axis, previous, entry);
                previous = entry;
            }
            contents.min += gaps;
            contents.max += gaps;
            contents.leadingMargin = axis.Leading(entries[0].margin);
            contents.trailingMargin = previous == null ? 0 : axis.Trailing(previous.margin);
        }

        private void MeasureSideBySide(LayoutAxis axis, Contents contents)
        {
            bool first = true;
            foreach (GUILayoutEntry entry in entries)
            {
                if (entry.IsSpace)
                    continue;
                int leading = axis.Leading(entry.margin), trailing = axis.Trailing(entry.margin);
                contents.leadingMargin = first ? leading : Mathf.Min(leading, contents.leadingMargin);
                contents.trailingMargin = first ? trailing : Mathf.Min(trailing, contents.trailingMargin);
                first = false;

                // Margins beyond the smallest add to a column's width, but not to a row's height.
                int margins = axis.isVertical ? 0 : leading + trailing;
                contents.min = Mathf.Max(axis.ExtentOf(entry).min + margins, contents.min);
                contents.max = Mathf.Max(axis.ExtentOf(entry).max + margins, contents.max);
            }
            if (!axis.isVertical)
            {
                contents.min -= contents.leadingMargin + contents.trailingMargin;
                contents.max -= contents.leadingMargin + contents.trailingMargin;
            }
        }

        private void Place(LayoutAxis axis, Contents contents)
        {
            LayoutExtent own = axis.ExtentOf(this);
            float start = placeFromZero ? 0f : own.position;
            if (axis.isVertical != isVertical)
            {
                foreach (GUILayoutEntry entry in entries)
                    FitAcross(axis, entry, start, own.size);
            }
            else if (entries.Count > 0)
            {
                PlaceStacked(axis, contents, start, own.size);
            }
        }

        private void FitAcross(LayoutAxis axis, GUILayoutEntry entry, float start, float room)
        {
            int leading = axis.Leading(entry.margin), trailing = axis.Trailing(entry.margin);
            bool visible = style != GUIStyle.none;
            leading = visible ? Mathf.Max(leading, axis.Leading(style.padding)) : leading - axis.Leading(margin);
            trailing = visible ? Mathf.Max(trailing, axis.Trailing(style.padding)) : trailing - axis.Trailing(margin);

            LayoutExtent extent = axis.ExtentOf(entry);
            float size = room - leading - trailing;
            axis.Place(entry, start + leading, extent.stretch != 0 ? size : Mathf.Clamp(size, extent.min, extent.max));
        }

        private void PlaceStacked(LayoutAxis axis, Contents contents, float position, float room)
        {
            if (style != GUIStyle.none)
            {
                int leading = Mathf.Max(axis.Leading(style.padding), axis.Leading(entries[0].margin));
                int trailing =
                    Mathf.Max(axis.Trailing(style.padding), axis.Trailing(entries[entries.Count - 1].margin));
                position += leading;
                room -= leading + trailing;
            }
            room -= spacing * (entries.Count - 1);

            // Entries first grow together from their minimum to their maximum; the stretching ones share the rest.
            float growth = contents.min != contents.max ? (room - contents.min) / (contents.max - contents.min) : 0f;
            float share =
                room > contents.max && contents.stretchCount > 0 ? (room - contents.max) / contents.stretchCount : 0f;

            GUILayoutEntry previous = null;
            foreach (GUILayoutEntry entry in entries)
            {
                LayoutExtent extent = axis.ExtentOf(entry);
                float size = Mathf.Lerp(extent.min, extent.max, growth) + share * extent.stretch;
                if (!entry.IsSpace)
                {
                    position += Gap(axis, previous, entry);
                    previous = entry;
                }
                axis.Place(entry, Mathf.Round(position), Mathf.Round(size));
                position += size + spacing;
            }
        }

        /// <summary>Neighbouring margins overlap: the larger one counts.</summary>
        private static int Gap(LayoutAxis axis, GUILayoutEntry previous, GUILayoutEntry next) =>
            previous == null ? 0 : Mathf.Max(axis.Trailing(previous.margin), axis.Leading(next.margin));

        /// <summary>What the entries need together along one axis.</summary>
        private sealed class Contents
        {
            public float min;
            public float max;
            public int stretchCount;
            public int leadingMargin;
            public int trailingMargin;
            public bool keepMarginsInside;

            public void Clear()
            {
                min = max = 0f;
                stretchCount = leadingMargin = trailingMargin = 0;
            }
        }
    }
}

namespace VexilEngine
{
    /// <summary>A leaf of the automatic layout. Widths are measured and placed first, then heights.</summary>
    internal class GUILayoutEntry
    {
        public readonly LayoutExtent width = new LayoutExtent();
        public readonly LayoutExtent height = new LayoutExtent();

        private GUIStyle m_Style;

        public GUILayoutEntry(float minWidth, float maxWidth, float minHeight, float maxHeight, GUIStyle style)
        {
            width.min = minWidth;
            width.max = maxWidth;
            height.min = minHeight;
            height.max = maxHeight;
            this.style = style ?? GUIStyle.none;
        }

        public GUIStyle style
        {
            get => m_Style;
            set => ApplyStyleSettings(value);
        }

        public Rect rect => new Rect(width.position, height.position, width.size, height.size);

        public virtual RectOffset margin => m_Style.margin;

        /// <summary>Space takes room but has no margins.</summary>
        public bool IsSpace => m_Style == GUILayoutUtility.spacerStyle;

        public virtual void CalcWidth() { }

        public virtual void CalcHeight() { }

        public virtual void SetHorizontal(float x, float size)
        {
            width.position = x;
            width.size = size;
        }

        public virtual void SetVertical(float y, float size)
        {
            height.position = y;
            height.size = size;
        }

        public void ApplyOptions(GUILayoutOption[] options)
        {
            if (options == null)
                return;

            foreach (GUILayoutOption option in options)
                ApplyOption(option);
            foreach (LayoutExtent extent in new[] { width, height })
            {
                if (extent.max != 0f)
                    extent.SetMin(extent.min);
            }
        }

        public override string ToString() => $"{GetType().Name} '{style.name}' x: {width} y: {height}";

        protected virtual void ApplyStyleSettings(GUIStyle newStyle)
        {
            width.stretch = newStyle.fixedWidth == 0f && newStyle.stretchWidth ? 1 : 0;
            height.stretch = newStyle.fixedHeight == 0f && newStyle.stretchHeight ? 1 : 0;
            m_Style = newStyle;
        }

        protected virtual void ApplyOption(GUILayoutOption option)
        {
            switch (option.type)
            {
                case GUILayoutOption.Type.fixedWidth: width.Fix(option.value); break;
                case GUILayoutOption.Type.fixedHeight: height.Fix(option.value); break;
                case GUILayoutOption.Type.minWidth: width.SetMin(option.value); break;
                case GUILayoutOption.Type.maxWidth: width.SetMax(option.value); break;
                case GUILayoutOption.Type.minHeight: height.SetMin(option.value); break;
                case GUILayoutOption.Type.maxHeight: height.SetMax(option.value); break;
                case GUILayoutOption.Type.stretchWidth: width.stretch = (int)option.value; break;
                case GUILayoutOption.Type.stretchHeight: height.stretch = (int)option.value; break;
            }
        }
    }
}

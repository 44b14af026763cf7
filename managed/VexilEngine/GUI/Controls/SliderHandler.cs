namespace VexilEngine
{
    /// <summary>Handles the current event for one slider or scrollbar track.</summary>
    internal struct SliderHandler
    {
        private const float MinGrabSize = 12f;
        private const float PageFraction = 0.9f;

        private readonly Rect position;
        private readonly float currentValue;
        private readonly float size;
        private readonly float start;
        private readonly float end;
        private readonly GUIStyle slider;
        private readonly GUIStyle thumb;
        private readonly bool horiz;
        private readonly int id;

        public SliderHandler(Rect position, float currentValue, float size, float start, float end, GUIStyle slider,
            GUIStyle thumb, bool horiz, int id)
        {
            this.position = position;
            this.currentValue = currentValue;
            this.size = size;
            this.start = start;
            this.end = end;
            this.slider = slider;
            this.thumb = thumb;
            this.horiz = horiz;
            this.id = id;
        }

        private SliderState State => GUIUtility.GetState<SliderState>(id);

        private bool SupportsPageMovements => size != 0f && GUI.usePageScrollbars;

        private bool MouseIsOnTrack => GUI.ContainsMouse(position) && start != end;

        /// <summary>Pixels from the start of the track.</summary>
        private float MousePosition => Along(Event.current.mousePosition) - Along(position.x, position.y);

        private float ThumbSize
        {
            get
            {
                float fixedSize = Along(thumb.fixedWidth, thumb.fixedHeight);
                return fixedSize != 0f ? fixedSize : Along(thumb.padding.horizontal, thumb.padding.vertical);
            }
        }

        /// <summary>Negative when the values fall along the track; 0 when there is no range.</summary>
        private float PixelsPerValue
        {
            get
            {
                Rect track = slider.padding.Remove(position);
                float room = Along(track.width, track.height) - ThumbSize;
                return start == end || room <= 0f ? 0f : room / (end - start);
            }
        }

        /// <summary>The new value.</summary>
        public float Handle()
        {
            if (slider == null || thumb == null)
                return currentValue;

            GUI.ShieldScene(position);
            switch (Event.current.GetTypeForControl(id))
            {
                case EventType.MouseDown:
                    return OnMouseDown();
                case EventType.MouseDrag:
                    return OnMouseDrag();
                case EventType.MouseUp:
                    GUI.ReleaseMouse(id);
                    return currentValue;
                case EventType.Repaint:
                    return OnRepaint();
                default:
                    return currentValue;
            }
        }

        private float OnMouseDown()
        {
            if (!MouseIsOnTrack)
                return currentValue;

            GUI.scrollTroughSide = 0;
            GUI.CaptureMouse(id);
            Rect thumbRect = ThumbRect();
            if (GUI.ContainsMouse(ThumbSelectionRect(thumbRect)))
            {
                StartDraggingWithValue(Clamp(currentValue));
                return currentValue;
            }

            GUI.changed = true;
            if (SupportsPageMovements)
            {
                GUI.ScheduleScrollStep(first: true);
                GUI.scrollTroughSide = CurrentScrollTroughSide(thumbRect);
                return PageMovementValue(thumbRect);
            }

            // The thumb jumps to the mouse and follows it from there.
            float centred = MousePosition - Along(thumbRect.width, thumbRect.height) * 0.5f;
            float value = ToValue(centred) + start - size * 0.5f;
            StartDraggingWithValue(value);
            return Clamp(value);
        }

        private float OnMouseDrag()
        {
            if (GUIUtility.hotControl != id || !State.isDragging)
                return currentValue;

            GUI.changed = true;
            Event.current.Use();
            return Clamp(State.dragStartValue + ToValue(MousePosition - State.dragStartPos));
        }

        /// <summary>Draws, and goes on paging while the track is held.</summary>
        private float OnRepaint()
        {
            Rect thumbRect = ThumbRect();
            slider.Draw(position, GUIContent.none, id);
            thumb.Draw(thumbRect, GUIContent.none, id);
            if (GUIUtility.hotControl != id || !MouseIsOnTrack)
                return currentValue;

            if (GUI.ContainsMouse(thumbRect))
            {
                if (GUI.scrollTroughSide != 0)
                    GUIUtility.hotControl = 0;
                return currentValue;
            }

            GUI.InternalRepaintEditorWindow();
            if (SystemClock.now < GUI.nextScrollStepTime || CurrentScrollTroughSide(thumbRect) != GUI.scrollTroughSide)
                return currentValue;

            // Only paging sets a side, so this is a scrollbar.
            GUI.ScheduleScrollStep(first: false);
            GUI.changed = true;
            return PageMovementValue(thumbRect);
        }

        private void StartDraggingWithValue(float value)
        {
            SliderState state = State;
            state.dragStartPos = MousePosition;
            state.dragStartValue = value;
            state.isDragging = true;
        }

        private float PageMovementValue(Rect thumbRect)
        {
            State.isDragging = false;
            float page = (end < start ? -size : size) * PageFraction;
            bool beyondThumb = Along(thumbRect.xMax, thumbRect.yMax) < Along(Event.current.mousePosition);
            return Clamp(beyondThumb ? currentValue + page : currentValue - page);
        }

        private int CurrentScrollTroughSide(Rect thumbRect) =>
            Along(Event.current.mousePosition) > Along(thumbRect.x, thumbRect.y) ? 1 : -1;

        private Rect ThumbRect()
        {
            bool rising = start < end;
            float scale = PixelsPerValue;
            float offset = (Clamp(currentValue) + (rising ? 0f : size) - start) * scale;
            float length = size * (rising ? scale : -scale) + ThumbSize;

            Rect track = slider.padding.Remove(position);
            if (!horiz)
                return new Rect(track.x, track.y + offset, track.width, length);
            Rect band = rising ? track : position;
            return new Rect(track.x + offset, band.y, length, band.height);
        }

        /// <summary>The thumb, grown about its centre to a size that can be grabbed.</summary>
        private static Rect ThumbSelectionRect(Rect r)
        {
            float width = Mathf.Max(r.width, MinGrabSize), height = Mathf.Max(r.height, MinGrabSize);
            return new Rect(r.x - (width - r.width) / 2f, r.y - (height - r.height) / 2f, width, height);
        }

        /// <summary>A track that is no longer than its thumb leaves the value as it is.</summary>
        private float ToValue(float pixels) => PixelsPerValue == 0f ? 0f : pixels / PixelsPerValue;

        private float Clamp(float value) => Mathf.Clamp(value, Mathf.Min(start, end), Mathf.Max(start, end) - size);

        private float Along(Vector2 point) => Along(point.x, point.y);

        private float Along(float horizontal, float vertical) => horiz ? horizontal : vertical;
    }
}

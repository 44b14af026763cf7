using System;

namespace VexilEngine
{
    // Sliders and scrollbars.
    public static partial class GUI
    {
        private const float scrollStepSize = 10f;
        private const double FirstRepeatMilliseconds = 250;
        private const double RepeatMilliseconds = 30;

        // The scrollbar whose arrow button is held.
        private static int scrollControlID;

        /// <summary>When a held arrow button or track steps next.</summary>
        internal static DateTime nextScrollStepTime { get; set; }

        /// <summary>The side of the thumb on which a press in the track began: -1, 1, or 0 for none.</summary>
        internal static int scrollTroughSide { get; set; }

        public static float HorizontalSlider(Rect position, float value, float leftValue, float rightValue) =>
            HorizontalSlider(position, value, leftValue, rightValue, skin.horizontalSlider, skin.horizontalSliderThumb);

        public static float HorizontalSlider(
            Rect position, float value, float leftValue, float rightValue, GUIStyle slider, GUIStyle thumb) =>
            Slider(position, value, 0f, leftValue, rightValue, slider, thumb, true, SliderID(position));

        public static float VerticalSlider(Rect position, float value, float topValue, float bottomValue) =>
            VerticalSlider(position, value, topValue, bottomValue, skin.verticalSlider, skin.verticalSliderThumb);

        public static float VerticalSlider(
            Rect position, float value, float topValue, float bottomValue, GUIStyle slider, GUIStyle thumb) =>
            Slider(position, value, 0f, topValue, bottomValue, slider, thumb, false, SliderID(position));

        /// <summary>A track with a thumb that covers <paramref name="size"/> of the range from start to end.</summary>
        public static float Slider(Rect position, float value, float size, float start, float end, GUIStyle slider,
            GUIStyle thumb, bool horiz, int id)
        {
            GUIUtility.CheckOnGUI();
            size = FitSize(size, start, end);
            return new SliderHandler(position, value, size, start, end, slider, thumb, horiz, id).Handle();
        }

        public static float HorizontalScrollbar(
            Rect position, float value, float size, float leftValue, float rightValue) =>
            Scroller(position, value, size, leftValue, rightValue, skin.horizontalScrollbar,
                skin.horizontalScrollbarThumb, skin.horizontalScrollbarLeftButton, skin.horizontalScrollbarRightButton,
                true);

        /// <summary>The skin must have the style's Thumb, LeftButton and RightButton variants.</summary>
        public static float HorizontalScrollbar(
            Rect position, float value, float size, float leftValue, float rightValue, GUIStyle style) =>
            Scroller(position, value, size, leftValue, rightValue, style, PartOf(style, "Thumb"),
                PartOf(style, "LeftButton"), PartOf(style, "RightButton"), true);

        public static float VerticalScrollbar(
            Rect position, float value, float size, float topValue, float bottomValue) =>
            Scroller(position, value, size, topValue, bottomValue, skin.verticalScrollbar, skin.verticalScrollbarThumb,
                skin.verticalScrollbarUpButton, skin.verticalScrollbarDownButton, false);

        /// <summary>The skin must have the style's Thumb, UpButton and DownButton variants.</summary>
        public static float VerticalScrollbar(
            Rect position, float value, float size, float topValue, float bottomValue, GUIStyle style) =>
            Scroller(position, value, size, topValue, bottomValue, style, PartOf(style, "Thumb"),
                PartOf(style, "UpButton"), PartOf(style, "DownButton"), false);

        internal static void ScheduleScrollStep(bool first) =>
            nextScrollStepTime = SystemClock.now.AddMilliseconds(first ? FirstRepeatMilliseconds : RepeatMilliseconds);

        private static int SliderID(Rect position) => GUIUtility.GetControlID(sliderHint, FocusType.Native, position);

        /// <summary>Where all is in view, the thumb fills the track and there is nowhere to scroll to.</summary>
        private static float FitSize(float size, float start, float end) => Mathf.Min(size, Mathf.Abs(end - start));

        private static GUIStyle PartOf(GUIStyle style, string suffix) => skin.GetStyle(style.name + suffix);

        private static float Scroller(Rect position, float value, float size, float leftValue, float rightValue,
            GUIStyle slider, GUIStyle thumb, GUIStyle leftButton, GUIStyle rightButton, bool horiz)
        {
            GUIUtility.CheckOnGUI();
            int id = GUIUtility.GetControlID(sliderHint, FocusType.Passive, position);
            size = FitSize(size, leftValue, rightValue);

            Rect track = position, decrease = position, increase = position;
            if (horiz)
            {
                decrease.xMax = track.xMin = position.x + leftButton.fixedWidth;
                increase.xMin = track.xMax = position.xMax - rightButton.fixedWidth;
            }
            else
            {
                decrease.yMax = track.yMin = position.y + leftButton.fixedHeight;
                increase.yMin = track.yMax = position.yMax - rightButton.fixedHeight;
            }
            value = Slider(track, value, size, leftValue, rightValue, slider, thumb, horiz, id);

            bool wasMouseUp = Event.current.rawType == EventType.MouseUp;
            // The usual step is in pixels; a bar over a short range must not leap to its end.
            float step = Mathf.Min(scrollStepSize, Mathf.Max(size, Mathf.Abs(rightValue - leftValue) * 0.1f));
            if (rightValue < leftValue)
                step = -step;
            if (ScrollerRepeatButton(id, decrease, leftButton))
                value -= step;
            if (ScrollerRepeatButton(id, increase, rightButton))
                value += step;
            if (wasMouseUp && Event.current.type == EventType.Used)
                scrollControlID = 0;

            return Mathf.Clamp(value, Mathf.Min(leftValue, rightValue), Mathf.Max(leftValue, rightValue) - size);
        }

        /// <summary>True once when the arrow is pressed, again after a pause, and then in quick succession.</summary>
        private static bool ScrollerRepeatButton(int scrollerID, Rect rect, GUIStyle style)
        {
            if (!DoRepeatButton(rect, GUIContent.none, style, FocusType.Passive))
                return false;
            if (isRepaint)
                InternalRepaintEditorWindow();

            bool first = scrollControlID != scrollerID;
            scrollControlID = scrollerID;
            if (!first && SystemClock.now < nextScrollStepTime)
                return false;

            changed = true;
            ScheduleScrollStep(first);
            return true;
        }
    }
}

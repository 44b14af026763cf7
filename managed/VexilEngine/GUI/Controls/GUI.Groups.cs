using System.Collections.Generic;

namespace VexilEngine
{
    // Groups and scroll views. Each Begin needs its End within the same OnGUI call.
    public static partial class GUI
    {
        private const float PixelsPerWheelStep = 20f;

        private static readonly Stack<ScrollViewState> scrollViewStates = new Stack<ScrollViewState>();

        public static void BeginGroup(Rect position, GUIStyle style = null) =>
            BeginGroup(position, GUIContent.none, style);

        public static void BeginGroup(Rect position, string text, GUIStyle style = null) =>
            BeginGroup(position, GUIContent.Temp(text), style);

        public static void BeginGroup(Rect position, Texture image, GUIStyle style = null) =>
            BeginGroup(position, GUIContent.Temp(image), style);

        /// <summary>
        /// Until <see cref="EndGroup"/>, controls are placed relative to the rectangle and clipped to it.
        /// </summary>
        public static void BeginGroup(Rect position, GUIContent content, GUIStyle style = null)
        {
            GUIUtility.CheckOnGUI();
            int id = GUIUtility.GetControlID(groupHint, FocusType.Passive);
            style = style ?? GUIStyle.none;
            if (isRepaint && (content != GUIContent.none || style != GUIStyle.none))
                style.Draw(position, content, id);
            GUIClip.Push(position);
        }

        public static void EndGroup() => GUIClip.Pop();

        public static Vector2 BeginScrollView(Rect position, Vector2 scrollPosition, Rect viewRect,
            GUIStyle horizontalScrollbar, GUIStyle verticalScrollbar) =>
            BeginScrollView(position, scrollPosition, viewRect, false, false, horizontalScrollbar, verticalScrollbar);

        /// <summary>
        /// Shows a part of <paramref name="viewRect"/>, with scrollbars where it does not fit. <see cref="GUIStyle.none"/>
        /// hides a bar: the view still scrolls up and down, but not sideways.
        /// </summary>
        public static Vector2 BeginScrollView(Rect position, Vector2 scrollPosition, Rect viewRect,
            bool alwaysShowHorizontal = false, bool alwaysShowVertical = false, GUIStyle horizontalScrollbar = null,
            GUIStyle verticalScrollbar = null, GUIStyle background = null)
        {
            GUIUtility.CheckOnGUI();
            var view = new ScrollView
            {
                position = position,
                viewRect = viewRect,
                showHorizontal = alwaysShowHorizontal,
                showVertical = alwaysShowVertical,
                horizontalBar = horizontalScrollbar ?? skin.horizontalScrollbar,
                verticalBar = verticalScrollbar ?? skin.verticalScrollbar,
            };

            var state =
                GUIUtility.GetState<ScrollViewState>(GUIUtility.GetControlID(scrollViewHint, FocusType.Passive));
            if (state.apply)
                scrollPosition = state.scrollPosition;
            state.apply = false;
            state.position = position;
            state.scrollPosition = scrollPosition;
            state.visibleRect = view.VisibleRect;
            scrollViewStates.Push(state);

            Rect clip = position;
            if (Event.current.type == EventType.Layout)
            {
                SkipScrollbar();
                SkipScrollbar();
            }
            else if (Event.current.type != EventType.Used)
            {
                clip = view.MakeRoomForBars();
                scrollPosition = DoScrollbars(view, clip, scrollPosition, background ?? skin.scrollView);
            }
            GUIClip.Push(clip,
                new Vector2(Mathf.Round(-scrollPosition.x - viewRect.x), Mathf.Round(-scrollPosition.y - viewRect.y)));
            state.origin = GUIClip.origin;
            return scrollPosition;
        }

        public static void EndScrollView()
        {
            GUIUtility.CheckOnGUI();
            ScrollViewState state = scrollViewStates.Pop();
            GUIClip.Pop();
            if (Event.current.type == EventType.ScrollWheel && ContainsMouse(state.position))
            {
                state.scrollPosition += Event.current.delta * PixelsPerWheelStep;
                state.apply = true;
                Event.current.Use();
            }
        }

        /// <summary>Scrolls the innermost open scroll view to a rectangle in the present coordinates.</summary>
        public static void ScrollTo(Rect position)
        {
            ScrollViewState state = GetTopScrollView();
            Rect absolute = GUIClip.Unclip(position);
            state.ScrollTo(
                new Rect(absolute.x - state.origin.x, absolute.y - state.origin.y, absolute.width, absolute.height));
        }

        internal static ScrollViewState GetTopScrollView() =>
            scrollViewStates.Count > 0 ? scrollViewStates.Peek() : null;

        internal static void ForgetOpenScrollViews() => scrollViewStates.Clear();

        private static Vector2 DoScrollbars(ScrollView view, Rect clip, Vector2 scroll, GUIStyle background)
        {
            if (isRepaint && background != GUIStyle.none)
            {
                bool bothBars = view.showHorizontal && view.showVertical;
                background.Draw(view.position, ContainsMouse(view.position), false, bothBars, false);
            }

            Vector2 result = Vector2.zero;
            GUIStyle bar = view.horizontalBar;
            var rect = new Rect(clip.x, view.position.yMax - bar.fixedHeight, clip.width, bar.fixedHeight);
            if (view.showHorizontal && bar != GUIStyle.none)
                result.x = HorizontalScrollbar(rect, scroll.x, clip.width, 0f, view.viewRect.width, bar);
            else
                SkipScrollbar();

            bar = view.verticalBar;
            rect = new Rect(clip.xMax + bar.margin.left, clip.y, bar.fixedWidth, clip.height);
            if (view.showVertical && bar != GUIStyle.none)
            {
                result.y = VerticalScrollbar(rect, scroll.y, clip.height, 0f, view.viewRect.height, bar);
            }
            else
            {
                SkipScrollbar();
                result.y = Mathf.Clamp(scroll.y, 0f, Mathf.Max(0f, view.viewRect.height - clip.height));
            }
            return result;
        }

        /// <summary>Takes the IDs of a scrollbar that is not shown, so that the later controls keep theirs.</summary>
        private static void SkipScrollbar()
        {
            GUIUtility.GetControlID(sliderHint, FocusType.Passive);
            GUIUtility.GetControlID(repeatButtonHint, FocusType.Passive);
            GUIUtility.GetControlID(repeatButtonHint, FocusType.Passive);
        }

        private struct ScrollView
        {
            public Rect position;
            public Rect viewRect;
            public bool showHorizontal;
            public bool showVertical;
            public GUIStyle horizontalBar;
            public GUIStyle verticalBar;

            public Rect VisibleRect => new Rect(viewRect.x, viewRect.y,
                position.width - verticalBar.fixedWidth + verticalBar.margin.left,
                position.height - horizontalBar.fixedHeight + horizontalBar.margin.top);

            /// <summary>Decides which bars show, and gives the area that they leave.</summary>
            public Rect MakeRoomForBars()
            {
                float barHeight = horizontalBar.fixedHeight + horizontalBar.margin.top;
                float barWidth = verticalBar.fixedWidth + verticalBar.margin.left;
                Rect clip = position;

                showHorizontal |= viewRect.width > clip.width;
                showVertical |= viewRect.height > clip.height - (showHorizontal ? barHeight : 0f);
                if (showVertical)
                    clip.width -= barWidth;
                // The vertical bar may have taken the room that the view needed.
                showHorizontal |= viewRect.width > clip.width;
                if (showHorizontal)
                    clip.height -= barHeight;
                return clip;
            }
        }
    }
}

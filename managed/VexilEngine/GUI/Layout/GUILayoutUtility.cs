using System.Collections.Generic;

namespace VexilEngine
{
    /// <summary>
    /// Keeps a tree of layout groups for each script and window: built and laid out during the layout event, and reused
    /// by the events that follow.
    /// </summary>
    internal static class GUILayoutUtility
    {
        /// <summary>The style of entries that are only space.</summary>
        public static readonly GUIStyle spacerStyle = new GUIStyle { stretchWidth = false };

        /// <summary>That of the script or window which is being drawn.</summary>
        public static LayoutCache current { get; set; }

        private static bool isLayoutEvent => Event.current.type == EventType.Layout;

        public static void RestartOnLayoutEvent()
        {
            if (isLayoutEvent)
                current.Restart();
        }

        public static void BeginWindow(WindowRecord window, GUILayoutOption[] options)
        {
            current = window.layout;
            if (!isLayoutEvent)
                return;

            current.Restart();
            current.rootGroup.style = window.style;
            current.rootGroup.windowID = window.id;
            // A window without an imposed size takes that of its contents.
            current.rootGroup.isWindow = options == null;
            current.rootGroup.ApplyOptions(options);
        }

        public static void LayoutOnLayoutEvent()
        {
            if (isLayoutEvent)
                Layout();
        }

        public static void Layout()
        {
            GUILayoutGroup root = current.rootGroup;
            if (root.windowID == GUI.NoWindow)
            {
                root.CalcWidth();
                root.SetHorizontal(0f, Mathf.Min(Screen.width, root.width.max));
                root.CalcHeight();
                root.SetVertical(0f, Mathf.Min(Screen.height, root.height.max));
            }
            else
            {
                LayoutGroupInPlace(root);
            }
            LayoutWindowGroups(current.windowGroup);
        }

        private static void LayoutWindowGroups(GUILayoutGroup windowGroup)
        {
            foreach (GUILayoutGroup group in windowGroup.entries)
                LayoutGroupInPlace(group);
            windowGroup.ResetCursor();
        }

        /// <summary>Lays a group out where it is, within the limits that its options set.</summary>
        private static void LayoutGroupInPlace(GUILayoutGroup group)
        {
            WindowRecord window = group.isWindow ? WindowList.current.Get(group.windowID) : null;
            if (window != null)
            {
                LayoutGroupInWindow(group, window);
                return;
            }

            foreach (LayoutAxis axis in new[] { LayoutAxis.Horizontal, LayoutAxis.Vertical })
            {
                LayoutExtent extent = axis.ExtentOf(group);
                float min = extent.min, max = extent.max;
                axis.Measure(group);
                axis.Place(group, extent.position, Mathf.Clamp(extent.max, min, max));
            }
        }

        private static void LayoutGroupInWindow(GUILayoutGroup group, WindowRecord window)
        {
            group.CalcWidth();
            group.SetHorizontal(window.rect.x, Mathf.Clamp(window.rect.width, group.width.min, group.width.max));
            group.CalcHeight();
            group.SetVertical(window.rect.y, Mathf.Clamp(window.rect.height, group.height.min, group.height.max));
            if (group.rect == window.rect)
                return;
            window.rect = group.rect;
            window.moved = true;
        }

        internal sealed class LayoutCache
        {
            /// <summary>The open groups, innermost on top.</summary>
            public readonly Stack<GUILayoutGroup> groupStack = new Stack<GUILayoutGroup>();

            public LayoutCache() => Restart();

            public GUILayoutGroup rootGroup { get; private set; }

            /// <summary>Holds the groups that are laid out on their own.</summary>
            public GUILayoutGroup windowGroup { get; private set; }

            public void Restart()
            {
                rootGroup = new GUILayoutGroup();
                windowGroup = new GUILayoutGroup();
                groupStack.Clear();
                groupStack.Push(rootGroup);
            }
        }
    }
}

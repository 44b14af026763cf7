using System.Collections.Generic;

namespace VexilEngine
{
    /// <summary>The windows of one owner.</summary>
    internal sealed class WindowList
    {
        private static readonly Dictionary<int, WindowList> ownerLists = new Dictionary<int, WindowList>();

        private readonly List<WindowRecord> windows = new List<WindowRecord>();

        public static WindowList current { get; private set; } = new WindowList();

        public static void Select(int ownerID)
        {
            if (!ownerLists.TryGetValue(ownerID, out WindowList list))
                ownerLists[ownerID] = list = new WindowList();
            current = list;
        }

        public WindowRecord Find(int id) => windows.Find(window => window.id == id);

        /// <summary>Like <see cref="Find"/>, but logs an error when there is no such window.</summary>
        public WindowRecord Get(int id)
        {
            WindowRecord window = Find(id);
            if (window == null)
                Debug.LogError($"There is no GUI window with the ID {id}.");
            return window;
        }

        /// <summary>A new window goes behind all others.</summary>
        public WindowRecord FindOrAdd(int id)
        {
            if (Find(id) == null)
                windows.Add(new WindowRecord(id, windows.Count));
            return Find(id);
        }

        /// <summary>A copy of the list from front to back.</summary>
        public WindowRecord[] SortedWindowList()
        {
            windows.Sort((a, b) => a.depth.CompareTo(b.depth));
            return windows.ToArray();
        }

        public void BringToFront(WindowRecord window) => Reorder(window, -1);

        public void BringToBack(WindowRecord window) => Reorder(window, int.MaxValue);

        public void MarkAllUnused() => windows.ForEach(window => window.used = false);

        public void DropUnused()
        {
            windows.RemoveAll(window => !window.used);
            Renumber();
        }

        private void Reorder(WindowRecord window, int depth)
        {
            if (window == null)
                return;
            window.depth = depth;
            Renumber();
        }

        private void Renumber()
        {
            int depth = 0;
            foreach (WindowRecord window in SortedWindowList())
                window.depth = depth++;
        }
    }
}

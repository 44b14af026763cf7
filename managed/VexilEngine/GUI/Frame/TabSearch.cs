namespace VexilEngine
{
    /// <summary>
    /// Watches the focusable controls of one tab key press go by, to find the focused one's neighbours.
    /// </summary>
    internal sealed class TabSearch
    {
        private int first;
        private int before;
        private int after;
        private int last;
        private bool focusSeen;

        /// <summary>The control after the focused one, wrapping round.</summary>
        public int Next => after != 0 ? after : first;

        /// <summary>The control before the focused one, wrapping round.</summary>
        public int Previous => before != 0 ? before : last;

        public void Visit(int controlID)
        {
            if (first == 0)
                first = controlID;
            last = controlID;

            if (controlID == GUIUtility.keyboardControl)
                focusSeen = true;
            else if (!focusSeen)
                before = controlID;
            else if (after == 0)
                after = controlID;
        }
    }
}

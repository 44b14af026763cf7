namespace VexilEngine
{
    // Placing the cursor and selecting with the mouse.
    public partial class TextEditor
    {
        private bool dragSelectsWholeUnits;
        private int dragOriginIndex;
        private DragSnapMode dragSnapMode;

        public bool IsOverSelection(Vector2 point)
        {
            int index = IndexUnder(point);
            return LowerEnd < index && index < UpperEnd;
        }

        /// <summary>With shift held, the selection reaches from the cursor to the point.</summary>
        public void MoveCursorToPosition(Vector2 point)
        {
            selectIndex = IndexUnder(point);
            if (!Event.current.firstModifier)
                cursorIndex = selectIndex;
            ClampPos();
        }

        public void MoveDropCursorToPosition(Vector2 point)
        {
            dropIndex = IndexUnder(point);
            ClampPos();
        }

        public void SetDragSelectsWholeUnits(bool on)
        {
            dragSelectsWholeUnits = on;
            dragOriginIndex = cursorIndex;
        }

        public void SetDragSnapMode(DragSnapMode mode) => dragSnapMode = mode;

        public void SelectToPosition(Vector2 point)
        {
            int index = IndexUnder(point);
            dragOriginIndex = Mathf.Min(dragOriginIndex, Text.Length);
            if (!dragSelectsWholeUnits)
                cursorIndex = index;
            else if (dragSnapMode == DragSnapMode.Words)
                SelectWordsTo(index);
            else
                SelectParagraphsTo(index);
        }

        private void SelectWordsTo(int index)
        {
            bool backwards = index < dragOriginIndex;
            cursorIndex = TextBoundaries.FindEndOfClass(Text, Mathf.Min(index, Text.Length - 1), backwards ? -1 : 1);
            selectIndex = backwards
                ? TextBoundaries.FindEndOfClass(Text, dragOriginIndex, 1)
                : TextBoundaries.FindEndOfClass(Text, dragOriginIndex - 1, -1);
        }

        private void SelectParagraphsTo(int index)
        {
            if (index < dragOriginIndex)
            {
                int lineFeed = Text.LastIndexOf('\n', Mathf.Min(dragOriginIndex, Text.Length - 1));
                cursorIndex = TextBoundaries.LineStart(Text, index - 1);
                selectIndex = lineFeed < 0 ? dragOriginIndex : lineFeed;
            }
            else
            {
                cursorIndex = TextBoundaries.NextLineStart(Text, index + 1);
                selectIndex = TextBoundaries.LineStart(Text, dragOriginIndex - 1);
            }
        }

        private int IndexUnder(Vector2 point) => IndexAt(point + scrollOffset);
    }
}

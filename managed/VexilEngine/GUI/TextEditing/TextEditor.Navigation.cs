namespace VexilEngine
{
    // Moving the cursor, and extending the selection by moving only the cursor's end of it. A line ends at a line
    // feed; a graphical line ends where the style wraps it.
    public partial class TextEditor
    {
        private const float FarRight = 5000f;
        private const float LineOvershoot = 5f;

        // The whole word was selected, so the next shift-arrow may extend either end.
        private bool justSelected;

        public void MoveLeft() => JumpTo(hasSelection ? LowerEnd : TextBoundaries.PreviousCharacter(Text, cursorIndex));

        public void MoveRight() => JumpTo(hasSelection ? UpperEnd : TextBoundaries.NextCharacter(Text, cursorIndex));

        public void MoveUp()
        {
            MoveTo(UpperEnd);
            MoveTo(IndexAfterVerticalStep(-1f));
            if (cursorIndex <= 0)
                ResetCursorMemory();
        }

        public void MoveDown()
        {
            MoveTo(LowerEnd);
            MoveTo(IndexAfterVerticalStep(style.lineHeight + LineOvershoot));
            if (cursorIndex == Text.Length)
                ResetCursorMemory();
        }

        public void MoveLineStart() => MoveTo(TextBoundaries.LineStart(Text, LowerEnd));

        public void MoveLineEnd() => MoveTo(TextBoundaries.LineEnd(Text, UpperEnd));

        public void MoveGraphicalLineStart() => MoveTo(GetGraphicalLineStart(LowerEnd));

        public void MoveGraphicalLineEnd() => MoveTo(GetGraphicalLineEnd(UpperEnd));

        public void MoveTextStart() => MoveTo(0);

        public void MoveTextEnd() => MoveTo(Text.Length);

        public void MoveParagraphForward() => MoveTo(TextBoundaries.LineEnd(Text, UpperEnd + 1));

        public void MoveParagraphBackward() => MoveTo(TextBoundaries.LineStart(Text, LowerEnd - 1));

        public void MoveWordRight() => JumpTo(TextBoundaries.FindNextSeparator(Text, UpperEnd));

        public void MoveWordLeft() => MoveTo(TextBoundaries.FindPrevSeparator(Text, LowerEnd));

        public void MoveToStartOfNextWord() =>
            JumpTo(hasSelection ? UpperEnd : TextBoundaries.FindStartOfNextWord(Text, cursorIndex));

        public void MoveToEndOfPreviousWord() =>
            JumpTo(hasSelection ? LowerEnd : TextBoundaries.FindEndOfPreviousWord(Text, cursorIndex));

        public void SelectAll() => Select(Text.Length, 0);

        public void SelectNone() => JumpTo(cursorIndex);

        public void SelectLeft()
        {
            if (justSelected)
                Select(UpperEnd, LowerEnd);
            justSelected = false;
            cursorIndex = TextBoundaries.PreviousCharacter(Text, cursorIndex);
        }

        public void SelectRight()
        {
            if (justSelected)
                Select(LowerEnd, UpperEnd);
            justSelected = false;
            cursorIndex = TextBoundaries.NextCharacter(Text, cursorIndex);
        }

        public void SelectUp() => cursorIndex = IndexAfterVerticalStep(-1f);

        public void SelectDown() => cursorIndex = IndexAfterVerticalStep(style.lineHeight + LineOvershoot);

        public void SelectTextStart() => cursorIndex = 0;

        public void SelectTextEnd() => cursorIndex = Text.Length;

        public void SelectGraphicalLineStart() => Select(selectIndex, GetGraphicalLineStart(cursorIndex));

        public void SelectGraphicalLineEnd() => Select(selectIndex, GetGraphicalLineEnd(cursorIndex));

        public void ExpandSelectGraphicalLineStart() => Select(UpperEnd, GetGraphicalLineStart(LowerEnd));

        public void ExpandSelectGraphicalLineEnd() => Select(LowerEnd, GetGraphicalLineEnd(UpperEnd));

        public void SelectWordRight() => SelectUpToAnchor(TextBoundaries.FindNextSeparator(Text, cursorIndex));

        public void SelectWordLeft() => SelectUpToAnchor(TextBoundaries.FindPrevSeparator(Text, cursorIndex));

        public void SelectToStartOfNextWord() =>
            Select(selectIndex, TextBoundaries.FindStartOfNextWord(Text, cursorIndex));

        public void SelectToEndOfPreviousWord() =>
            Select(selectIndex, TextBoundaries.FindEndOfPreviousWord(Text, cursorIndex));

        public void SelectParagraphForward() => SelectUpToAnchor(TextBoundaries.LineEnd(Text, cursorIndex + 1));

        public void SelectParagraphBackward()
        {
            if (cursorIndex > 1)
                SelectUpToAnchor(TextBoundaries.LineStart(Text, cursorIndex - 1));
            else
                JumpTo(0);
        }

        public void SelectCurrentWord()
        {
            int inside = Mathf.Min(cursorIndex, Text.Length - 1);
            Select(TextBoundaries.FindEndOfClass(Text, inside, -1), TextBoundaries.FindEndOfClass(Text, inside, 1));
            justSelected = hasSelection;
        }

        public void SelectCurrentParagraph() =>
            Select(TextBoundaries.LineStart(Text, selectIndex), TextBoundaries.NextLineStart(Text, cursorIndex));

        public void UpdateCursorPixels()
        {
            if (keepCursorPixels)
                return;
            cursorPixel = PixelOf(cursorIndex);
            selectPixel = PixelOf(selectIndex);
        }

        private void JumpTo(int index) => Select(index, index);

        private void Select(int anchor, int cursor)
        {
            selectIndex = anchor;
            cursorIndex = cursor;
            ResetCursorMemory();
        }

        /// <summary>A step that would turn the selection inside out stops where the selection is empty.</summary>
        private void SelectUpToAnchor(int index)
        {
            bool crosses = cursorIndex < selectIndex ? index > selectIndex : hasSelection && index < selectIndex;
            Select(selectIndex, crosses ? selectIndex : index);
        }

        private int IndexAfterVerticalStep(float pixels)
        {
            UpdateCursorPixels();
            cursorPixel.y += pixels;
            return IndexAt(cursorPixel);
        }

        private int GetGraphicalLineStart(int index) => IndexAt(new Vector2(0f, PixelOf(index).y));

        private int GetGraphicalLineEnd(int index) => IndexAt(PixelOf(index) + new Vector2(FarRight, 0f));

        private Vector2 PixelOf(int index) => style.GetCursorPixelPosition(position, content, index);

        private int IndexAt(Vector2 pixel) =>
            TextBoundaries.CharacterStart(Text, style.GetCursorStringIndex(position, content, pixel));
    }
}

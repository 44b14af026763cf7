namespace VexilEngine
{
    // Drawing the text with its cursor scrolled into view.
    public partial class TextEditor
    {
        /// <summary>
        /// Draws the field's real text, with an input method's composition in place of the selection.
        /// </summary>
        public void DrawCursor(string text)
        {
            string editedText = content.text;
            string composition = GUIUtility.compositionString;
            bool composing = composition.Length > 0;
            int cursor = composing ? LowerEnd : cursorIndex;
            content.text = composing ? text.Substring(0, LowerEnd) + composition + text.Substring(UpperEnd) : text;

            cursorPixel =
                style.GetCursorPixelPosition(new Rect(0f, 0f, position.width, position.height), content, cursor);
            GUIUtility.textFieldCursorPos = cursorPixel + new Vector2(position.x, position.y + style.lineHeight);
            ScrollToCursor();

            style.contentOffset = -scrollOffset;
            style.clipOffset = scrollOffset;
            int otherEnd = composing ? cursor + composition.Length : selectIndex;
            style.DrawWithTextSelection(position, content, controlId, cursor, otherEnd, composing);
            if (dropIndex != NoDrop)
                style.DrawCursor(position, content, controlId, dropIndex);

            style.contentOffset = Vector2.zero;
            style.clipOffset = Vector2.zero;
            content.text = editedText;
        }

        private void ScrollToCursor()
        {
            RectOffset padding = style.padding;
            Rect view = padding.Remove(position);
            Vector2 size = style.CalcSize(content);

            if (size.x < view.width)
            {
                scrollOffset.x = 0f;
            }
            else
            {
                if (scrollOffset.x + view.width < cursorPixel.x + 1f)
                    scrollOffset.x = cursorPixel.x - view.width;
                scrollOffset.x = Mathf.Min(scrollOffset.x, cursorPixel.x - padding.left);
            }

            float lineTop = cursorPixel.y - padding.top;
            float showsLineBottom = Mathf.Max(scrollOffset.y, lineTop + style.lineHeight - view.height);
            scrollOffset.y = size.y < view.height ? 0f : Mathf.Min(showsLineBottom, lineTop);
            if (scrollOffset.y > 0f && size.y - scrollOffset.y < view.height)
                scrollOffset.y = size.y - view.height - padding.vertical;
            scrollOffset.y = Mathf.Max(scrollOffset.y, 0f);
        }
    }
}

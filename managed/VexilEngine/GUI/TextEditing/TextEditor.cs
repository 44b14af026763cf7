using System;

namespace VexilEngine
{
    /// <summary>
    /// The cursor and selection of one text field, and the edits made at them. Edits that return a flag tell whether
    /// they changed the text.
    /// </summary>
    public partial class TextEditor : IFocusListener
    {
        private const int NoDrop = -1;

        /// <summary>The keyboard that the text field opened, while it is open.</summary>
        public iPhoneKeyboard keyboardOnScreen;

        public GUIContent content = new GUIContent();
        public GUIStyle style = GUIStyle.none;

        /// <summary>Where typing happens, from 0 to the text's length.</summary>
        public int cursorIndex;

        /// <summary>The other end of the selection.</summary>
        public int selectIndex;

        public int controlId;
        public Rect position;
        public bool multiline;

        /// <summary>Refuses copy and cut.</summary>
        public bool isPassword;

        /// <summary>Keeps the cursor's pixel position, and so its column, across vertical moves.</summary>
        public bool keepCursorPixels;

        public Vector2 scrollOffset;
        public Vector2 cursorPixel;
        public Vector2 selectPixel;

        private string backupText;
        private int backupCursorIndex;
        private int backupSelectIndex;

        /// <summary>The most that can be typed, or -1.</summary>
        internal int maxLength = -1;

        // What the field has last taken from the keyboard, and whether that was something new.
        private string typedText;
        private bool hasTyped;

        // The field's text as the last repaint saw it.
        private string lastText;

        // Where a dragged selection would be dropped.
        private int dropIndex = NoDrop;

        public bool hasSelection => cursorIndex != selectIndex;

        public string SelectedText
        {
            get
            {
                ClampPos();
                return Text.Substring(LowerEnd, UpperEnd - LowerEnd);
            }
        }

        private string Text => content.text;

        private int LowerEnd => Mathf.Min(cursorIndex, selectIndex);

        private int UpperEnd => Mathf.Max(cursorIndex, selectIndex);

        internal void OpenKeyboard(string typedSince = "")
        {
            keyboardOnScreen =
                iPhoneKeyboard.Open(Text + typedSince, iPhoneKeyboardType.Default, true, multiline, isPassword);
            keyboardOnScreen.KeepForField(maxLength);
            typedText = Text;
            hasTyped = false;
        }

        /// <summary>
        /// Called on each repaint. Tells whether the field is to show the keyboard's text. What a script makes of a
        /// keystroke, such as a number, leaves the typing alone. With any other new text, and with an emptied field, the
        /// keyboard goes on from that.
        /// </summary>
        internal bool FollowKeyboard()
        {
            bool isNew = Text != lastText && Text != typedText && (Text == "" || !hasTyped);
            lastText = Text;
            if (keyboardOnScreen != null && !keyboardOnScreen.KeepForField(maxLength))
                keyboardOnScreen = null;
            if (keyboardOnScreen == null)
                return false;

            if (!isNew)
                return true;

            // Letters typed since the line was last read go on behind the new text.
            string typed = keyboardOnScreen.text;
            bool wentOn = typed.StartsWith(typedText, StringComparison.Ordinal);
            if (keyboardOnScreen.done)
                keyboardOnScreen = null;
            else
                OpenKeyboard(wentOn ? typed.Substring(typedText.Length) : "");
            return false;
        }

        internal string TakeTypedText(string text)
        {
            hasTyped = text != typedText;
            return typedText = text;
        }

        public virtual void OnFocus()
        {
            if (multiline)
                MoveTo(0);
            else
                SelectAll();
        }

        public virtual void OnLostFocus() => scrollOffset = Vector2.zero;

        public void ResetCursorMemory()
        {
            keepCursorPixels = false;
            dropIndex = NoDrop;
        }

        public void ClampPos()
        {
            cursorIndex = TextBoundaries.CharacterStart(Text, cursorIndex);
            selectIndex = TextBoundaries.CharacterStart(Text, selectIndex);
            dropIndex = Mathf.Min(dropIndex, Text.Length);
        }

        public void SaveBackup()
        {
            backupText = Text;
            backupCursorIndex = cursorIndex;
            backupSelectIndex = selectIndex;
        }

        /// <summary>Goes back to the last <see cref="SaveBackup"/>.</summary>
        public void Undo()
        {
            content.text = backupText;
            cursorIndex = backupCursorIndex;
            selectIndex = backupSelectIndex;
        }

        public bool DeleteSelection()
        {
            ClampPos();
            return Remove(LowerEnd, UpperEnd);
        }

        public void ReplaceSelection(string replacement)
        {
            DeleteSelection();
            content.text = Text.Insert(cursorIndex, replacement);
            MoveTo(cursorIndex + replacement.Length);
            ResetCursorMemory();
        }

        public void Insert(char c) => ReplaceSelection(c.ToString());

        public bool Delete() => DeleteSelection() || Remove(cursorIndex, TextBoundaries.NextCharacter(Text, cursorIndex));

        public bool Backspace() => DeleteSelection() || Remove(TextBoundaries.PreviousCharacter(Text, cursorIndex), cursorIndex);

        public bool DeleteWordBack() =>
            DeleteSelection() || Remove(TextBoundaries.FindEndOfPreviousWord(Text, cursorIndex), cursorIndex);

        public bool DeleteWordForward() =>
            DeleteSelection() || Remove(cursorIndex, TextBoundaries.FindStartOfNextWord(Text, cursorIndex));

        public bool Cut()
        {
            Copy();
            return !isPassword && DeleteSelection();
        }

        public void Copy()
        {
            if (hasSelection && !isPassword)
                GUIUtility.systemCopyBuffer = SelectedText;
        }

        public bool CanPaste() => GUIUtility.systemCopyBuffer.Length != 0;

        public bool Paste()
        {
            if (!CanPaste())
                return false;
            ReplaceSelection(GUIUtility.systemCopyBuffer);
            return true;
        }

        /// <summary>Ends a drag of the selected text.</summary>
        public void MoveSelectionToDropPosition()
        {
            if (dropIndex == NoDrop)
                return;

            string moved = SelectedText;
            int target = dropIndex;
            if (target > LowerEnd)
                target = Mathf.Max(target - moved.Length, LowerEnd);
            DeleteSelection();
            content.text = Text.Insert(target, moved);
            MoveTo(target);
            ResetCursorMemory();
        }

        private void MoveTo(int index) => cursorIndex = selectIndex = index;

        private bool Remove(int from, int to)
        {
            if (from == to)
                return false;
            content.text = Text.Remove(from, to - from);
            MoveTo(from);
            ResetCursorMemory();
            return true;
        }
    }
}

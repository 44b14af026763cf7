namespace VexilEngine
{
    // From a key to the operation that it performs.
    public partial class TextEditor
    {
        private static KeyTable keyActions;

        /// <summary>Performs the operation that the key is bound to; false when it is bound to none.</summary>
        public bool HandleKeyEvent(Event keyEvent)
        {
            keyActions = keyActions ?? new KeyTable(Application.platform);
            bool bound = keyActions.TryFind(keyEvent, out EditOperation operation);
            if (bound)
                PerformOperation(operation);
            return bound;
        }

        /// <summary>True when the operation changed the text.</summary>
        public bool PerformOperation(EditOperation operation)
        {
            switch (operation)
            {
                case EditOperation.MoveLeft: MoveLeft(); break;
                case EditOperation.MoveRight: MoveRight(); break;
                case EditOperation.MoveUp: MoveUp(); break;
                case EditOperation.MoveDown: MoveDown(); break;
                case EditOperation.MoveLineStart: MoveLineStart(); break;
                case EditOperation.MoveLineEnd: MoveLineEnd(); break;
                case EditOperation.MoveTextStart: MoveTextStart(); break;
                case EditOperation.MoveTextEnd: MoveTextEnd(); break;
                case EditOperation.MoveGraphicalLineStart: MoveGraphicalLineStart(); break;
                case EditOperation.MoveGraphicalLineEnd: MoveGraphicalLineEnd(); break;
                case EditOperation.MoveWordLeft: MoveWordLeft(); break;
                case EditOperation.MoveWordRight: MoveWordRight(); break;
                case EditOperation.MoveParagraphForward: MoveParagraphForward(); break;
                case EditOperation.MoveParagraphBackward: MoveParagraphBackward(); break;
                case EditOperation.MoveToStartOfNextWord: MoveToStartOfNextWord(); break;
                case EditOperation.MoveToEndOfPreviousWord: MoveToEndOfPreviousWord(); break;
                case EditOperation.SelectLeft: SelectLeft(); break;
                case EditOperation.SelectRight: SelectRight(); break;
                case EditOperation.SelectUp: SelectUp(); break;
                case EditOperation.SelectDown: SelectDown(); break;
                case EditOperation.SelectTextStart: SelectTextStart(); break;
                case EditOperation.SelectTextEnd: SelectTextEnd(); break;
                case EditOperation.ExpandSelectGraphicalLineStart: ExpandSelectGraphicalLineStart(); break;
                case EditOperation.ExpandSelectGraphicalLineEnd: ExpandSelectGraphicalLineEnd(); break;
                case EditOperation.SelectGraphicalLineStart: SelectGraphicalLineStart(); break;
                case EditOperation.SelectGraphicalLineEnd: SelectGraphicalLineEnd(); break;
                case EditOperation.SelectWordLeft: SelectWordLeft(); break;
                case EditOperation.SelectWordRight: SelectWordRight(); break;
                case EditOperation.SelectToEndOfPreviousWord: SelectToEndOfPreviousWord(); break;
                case EditOperation.SelectToStartOfNextWord: SelectToStartOfNextWord(); break;
                case EditOperation.SelectParagraphBackward: SelectParagraphBackward(); break;
                case EditOperation.SelectParagraphForward: SelectParagraphForward(); break;
                case EditOperation.Delete: return Delete();
                case EditOperation.Backspace: return Backspace();
                case EditOperation.DeleteWordBack: return DeleteWordBack();
                case EditOperation.DeleteWordForward: return DeleteWordForward();
                case EditOperation.Cut: return Cut();
                case EditOperation.Copy: Copy(); break;
                case EditOperation.Paste: return Paste();
                case EditOperation.SelectAll: SelectAll(); break;
                case EditOperation.SelectNone: SelectNone(); break;
                default: Debug.Log("Unknown edit operation: " + operation); break;
            }
            return false;
        }
    }
}

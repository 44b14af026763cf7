using System.Collections.Generic;

namespace VexilEngine
{
    // The key table. See Event.KeyboardEvent for the notation.
    public partial class TextEditor
    {
        private static Dictionary<Event, EditOperation> keyActions;

        /// <summary>Performs the operation that the key is bound to; false when it is bound to none.</summary>
        public bool HandleKeyEvent(Event keyEvent)
        {
            InitKeyActions();
            EventModifiers modifiers = keyEvent.modifiers;
            keyEvent.modifiers &= ~EventModifiers.CapsLock;
            bool bound = keyActions.TryGetValue(keyEvent, out EditOperation operation);
            keyEvent.modifiers = modifiers;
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

        private static void InitKeyActions()
        {
            if (keyActions != null)
                return;

            keyActions = new Dictionary<Event, EditOperation>();
            MapKeys(EditOperation.MoveLeft, "left", "^b");
            MapKeys(EditOperation.MoveRight, "right", "^f");
            MapKeys(EditOperation.MoveUp, "up");
            MapKeys(EditOperation.MoveDown, "down");
            MapKeys(EditOperation.MoveWordLeft, "&left");
            MapKeys(EditOperation.MoveWordRight, "&right");
            MapKeys(EditOperation.MoveParagraphBackward, "&up");
            MapKeys(EditOperation.MoveParagraphForward, "&down");
            MapKeys(EditOperation.MoveGraphicalLineStart, "^left", "%left");
            MapKeys(EditOperation.MoveGraphicalLineEnd, "^right", "%right");
            MapKeys(EditOperation.MoveLineStart, "^a");
            MapKeys(EditOperation.MoveLineEnd, "^e");
            MapKeys(EditOperation.MoveTextStart, "%up");
            MapKeys(EditOperation.MoveTextEnd, "%down");
            MapKeys(EditOperation.SelectLeft, "#left");
            MapKeys(EditOperation.SelectRight, "#right");
            MapKeys(EditOperation.SelectUp, "#up");
            MapKeys(EditOperation.SelectDown, "#down");
            MapKeys(EditOperation.SelectWordLeft, "#&left");
            MapKeys(EditOperation.SelectWordRight, "#&right");
            MapKeys(EditOperation.SelectParagraphBackward, "#^up", "#&up");
            MapKeys(EditOperation.SelectParagraphForward, "#^down", "#&down");
            MapKeys(EditOperation.ExpandSelectGraphicalLineStart, "#^left", "#%left");
            MapKeys(EditOperation.ExpandSelectGraphicalLineEnd, "#^right", "#%right");
            MapKeys(EditOperation.SelectTextStart, "#home", "#%up");
            MapKeys(EditOperation.SelectTextEnd, "#end", "#%down");
            MapKeys(EditOperation.SelectAll, "%a");
            MapKeys(EditOperation.Delete, "delete", "^d");
            MapKeys(EditOperation.Backspace, "backspace", "#backspace", "^h");
            MapKeys(EditOperation.DeleteWordForward, "&delete");
            MapKeys(EditOperation.DeleteWordBack, "&backspace");
            MapKeys(EditOperation.Cut, "%x");
            MapKeys(EditOperation.Copy, "%c");
            MapKeys(EditOperation.Paste, "%v");
        }

        private static void MapKeys(EditOperation operation, params string[] descriptions)
        {
            foreach (string description in descriptions)
                keyActions[Event.KeyboardEvent(description)] = operation;
        }
    }
}

using System;
using System.Collections.Generic;

namespace VexilEngine
{
    /// <summary>A platform's text-editing keys, in the notation of <see cref="Event.KeyboardEvent"/>.</summary>
    internal sealed class KeyTable
    {
        // The codes of the platforms whose shortcuts use the control key; on all others they use the command key.
        private static readonly int[] ControlKeyPlatforms = { 2, 5, 7 };

        private readonly Dictionary<Event, EditOperation> operations = new Dictionary<Event, EditOperation>();

        public KeyTable(int platform)
        {
            MapPlainKeys();
            if (Array.IndexOf(ControlKeyPlatforms, platform) >= 0)
                MapControlKeyShortcuts();
            else
                MapCommandKeyShortcuts();
        }

        /// <summary>Caps lock makes no difference.</summary>
        public bool TryFind(Event keyEvent, out EditOperation operation)
        {
            EventModifiers modifiers = keyEvent.modifiers;
            keyEvent.modifiers &= ~EventModifiers.CapsLock;
            bool bound = operations.TryGetValue(keyEvent, out operation);
            keyEvent.modifiers = modifiers;
            return bound;
        }

        private void MapPlainKeys()
        {
            MapKey(EditOperation.MoveLeft, "left");
            MapKey(EditOperation.MoveRight, "right");
            MapKey(EditOperation.MoveUp, "up");
            MapKey(EditOperation.MoveDown, "down");
            MapKey(EditOperation.SelectLeft, "#left");
            MapKey(EditOperation.SelectRight, "#right");
            MapKey(EditOperation.SelectUp, "#up");
            MapKey(EditOperation.SelectDown, "#down");
            MapKey(EditOperation.Delete, "delete");
            MapKey(EditOperation.Backspace, "backspace", "#backspace");
        }

        private void MapCommandKeyShortcuts()
        {
            MapKey(EditOperation.MoveLeft, "^b");
            MapKey(EditOperation.MoveRight, "^f");
            MapKey(EditOperation.MoveWordLeft, "&left");
            MapKey(EditOperation.MoveWordRight, "&right");
            MapKey(EditOperation.MoveParagraphBackward, "&up");
            MapKey(EditOperation.MoveParagraphForward, "&down");
            MapKey(EditOperation.MoveGraphicalLineStart, "^left", "%left");
            MapKey(EditOperation.MoveGraphicalLineEnd, "^right", "%right");
            MapKey(EditOperation.MoveLineStart, "^a");
            MapKey(EditOperation.MoveLineEnd, "^e");
            MapKey(EditOperation.MoveTextStart, "%up");
            MapKey(EditOperation.MoveTextEnd, "%down");
            MapKey(EditOperation.SelectWordLeft, "#&left");
            MapKey(EditOperation.SelectWordRight, "#&right");
            MapKey(EditOperation.SelectParagraphBackward, "#^up", "#&up");
            MapKey(EditOperation.SelectParagraphForward, "#^down", "#&down");
            MapKey(EditOperation.ExpandSelectGraphicalLineStart, "#^left", "#%left");
            MapKey(EditOperation.ExpandSelectGraphicalLineEnd, "#^right", "#%right");
            MapKey(EditOperation.SelectTextStart, "#home", "#%up");
            MapKey(EditOperation.SelectTextEnd, "#end", "#%down");
            MapKey(EditOperation.SelectAll, "%a");
            MapKey(EditOperation.Delete, "^d");
            MapKey(EditOperation.Backspace, "^h");
            MapKey(EditOperation.DeleteWordForward, "&delete");
            MapKey(EditOperation.DeleteWordBack, "&backspace");
            MapKey(EditOperation.Cut, "%x");
            MapKey(EditOperation.Copy, "%c");
            MapKey(EditOperation.Paste, "%v");
        }

        private void MapControlKeyShortcuts()
        {
            MapKey(EditOperation.MoveGraphicalLineStart, "home");
            MapKey(EditOperation.MoveGraphicalLineEnd, "end");
            MapKey(EditOperation.MoveWordLeft, "%left");
            MapKey(EditOperation.MoveWordRight, "%right");
            MapKey(EditOperation.MoveToEndOfPreviousWord, "^left");
            MapKey(EditOperation.MoveToStartOfNextWord, "^right");
            MapKey(EditOperation.MoveParagraphBackward, "%up", "^up");
            MapKey(EditOperation.MoveParagraphForward, "%down", "^down");
            MapKey(EditOperation.SelectToEndOfPreviousWord, "#^left");
            MapKey(EditOperation.SelectToStartOfNextWord, "#^right");
            MapKey(EditOperation.SelectParagraphBackward, "#^up");
            MapKey(EditOperation.SelectParagraphForward, "#^down");
            MapKey(EditOperation.SelectGraphicalLineStart, "#home");
            MapKey(EditOperation.SelectGraphicalLineEnd, "#end");
            MapKey(EditOperation.SelectAll, "^a");
            MapKey(EditOperation.DeleteWordForward, "^delete");
            MapKey(EditOperation.DeleteWordBack, "^backspace");
            MapKey(EditOperation.Cut, "^x", "#delete");
            MapKey(EditOperation.Copy, "^c", "^insert");
            MapKey(EditOperation.Paste, "^v", "#insert");
        }

        private void MapKey(EditOperation operation, params string[] descriptions)
        {
            foreach (string description in descriptions)
                operations[Event.KeyboardEvent(description)] = operation;
        }
    }
}

using System.Collections;
using VexilEngine;

public class TextEditorTests : GUITest
{
    /// <summary>
    /// Each row is a text, keys, and the text afterwards; | is the cursor and ^ the selection's other end.
    /// </summary>
    public void KeysMoveSelectAndEdit()
    {
        string[][] cases =
        {
            new[] { "|foo bar", "backspace left", "|foo bar" },
            new[] { "f^oo b|ar", "left", "f|oo bar" },
            new[] { "f|oo b^ar", "right", "foo b|ar" },
            new[] { "|foo bar", "&right", "foo| bar" },
            new[] { "foo bar|", "&left #&left", "|foo ^bar" },
            new[] { "foo| b^ar", "#&right", "foo b|ar" },
            new[] { "foo, bar|", "&backspace &backspace", "foo|" },
            new[] { "a|\t\nb c", "&delete &delete &delete", "a|c" },
            new[] { "ab\nc|d\nef", "^a", "ab\n|cd\nef" },
            new[] { "ab\n|cd\nef", "&up", "|ab\ncd\nef" },
            new[] { "ab|\ncd\nef", "#&down", "ab^\ncd|\nef" },
            new[] { "aa\na|a\naa", "up", "a|a\naa\naa" },
            new[] { "aa\na|a\naa", "down #%right", "aa\naa\na^a|" },
            new[] { "^ab|c", "%x %down %v %v", "cabab|" },
            new[] { "a\U0001F600|b", "backspace", "a|b" },
            new[] { "a|\U0001F600b", "delete", "a|b" },
            new[] { "a\U0001F600|b", "left right right", "a\U0001F600b|" },
            new[] { "a\U0001F600b|", "#left #left", "a|\U0001F600b^" },
        };
        foreach (string[] row in cases)
        {
            TextEditor editor = Parse(row[0]);
            foreach (string key in row[1].Split(' '))
                Check.True(editor.HandleKeyEvent(Event.KeyboardEvent(key)), key + " is bound");
            Check.Equal(row[2], Format(editor), row[0] + " with " + row[1]);
        }
    }

    public void ShortcutsFollowThePlatformAndIgnoreCapsLock()
    {
        Event chord = Event.KeyboardEvent("^a");
        chord.modifiers |= EventModifiers.CapsLock;
        Check.True(new KeyTable(2).TryFind(chord, out EditOperation found) && found == EditOperation.SelectAll);
        Check.True(new KeyTable(8).TryFind(chord, out found) && found == EditOperation.MoveLineStart);
        Check.Equal(EventModifiers.Control | EventModifiers.CapsLock, chord.modifiers);
    }

    public void APasswordNeverReachesTheCopyBuffer()
    {
        TextEditor editor = Parse("^secret|");
        editor.isPassword = true;
        GUIUtility.systemCopyBuffer = "";
        Check.False(editor.Cut() || editor.Paste());
        Check.Equal("^secret|", Format(editor));
    }

    public void EveryMouseSelectionStaysInsideTheText()
    {
        foreach (string text in new[] { "", "a", "foo bar\n\nbaz", "\n" })
        {
            for (int origin = 0; origin <= text.Length; origin++)
            {
                for (int target = 0; target <= text.Length; target++)
                {
                    DragAndDrop(text, origin, target, DragSnapMode.Words);
                    DragAndDrop(text, origin, target, DragSnapMode.Paragraphs);
                }
            }
        }
    }

    public void ADoubleClickedWordCanBeDraggedElsewhere()
    {
        TextEditor editor = Parse("f|oo bar");
        editor.SelectCurrentWord();
        Check.Equal("^foo| bar", Format(editor));
        editor.MoveDropCursorToPosition(PointAt(editor, 7));
        editor.MoveSelectionToDropPosition();
        Check.Equal(" bar|foo", Format(editor));
    }

    public void AParagraphCanBeSelectedDeletedAndBroughtBack()
    {
        TextEditor editor = Parse("ab\ncd|e\nf");
        editor.SelectCurrentParagraph();
        Check.Equal("cde\n", editor.SelectedText);
        Check.True(editor.IsOverSelection(PointAt(editor, 4)) && !editor.IsOverSelection(PointAt(editor, 1)));

        string before = Format(editor);
        editor.SaveBackup();
        editor.DeleteSelection();
        Check.Equal("ab\n|f", Format(editor));
        editor.Undo();
        Check.Equal(before, Format(editor));
    }

    public IEnumerator ALongLineScrollsToItsCursor()
    {
        TextEditor editor = Parse("It was a dark and stormy night; the rain fell in torrents.|");
        editor.style = new GUIStyle();
        editor.style.padding.left = 10;
        yield return Draw(() =>
        {
            if (IsRepaint)
                editor.DrawCursor(editor.content.text);
        });
        Check.Near(190f, editor.cursorPixel.x - editor.scrollOffset.x);
        editor.MoveTextStart();
        yield return Frame();
        Check.Equal(Vector2.zero, editor.scrollOffset);
    }

    public void KeyBindingsAreParsed()
    {
        Event plain = Event.KeyboardEvent("A"), chord = Event.KeyboardEvent("#%[5]");
        Check.True(plain.character == 'a' && plain.keyCode == KeyCode.A && Event.KeyboardEvent("^a").character == 0);
        Check.True(chord.keyCode == KeyCode.Keypad5 && (int)chord.modifiers == 9);
        Check.Equal(KeyCode.LeftShift, Event.KeyboardEvent("leftshift").keyCode);
    }

    private static void DragAndDrop(string text, int origin, int target, DragSnapMode mode)
    {
        TextEditor editor = Parse(text.Insert(origin, "|"));
        editor.SetDragSelectsWholeUnits(true);
        editor.SetDragSnapMode(mode);
        editor.SelectToPosition(PointAt(editor, target));
        Format(editor);
        editor.MoveDropCursorToPosition(PointAt(editor, text.Length));
        editor.MoveSelectionToDropPosition();
        Check.Equal(text.Length + 1, Format(editor).Length);
    }

    private static Vector2 PointAt(TextEditor editor, int index) =>
        editor.style.GetCursorPixelPosition(editor.position, editor.content, index);

    private static TextEditor Parse(string marked)
    {
        var editor = new TextEditor { position = new Rect(0, 0, 200, 100) };
        editor.content.text = marked.Replace("|", "").Replace("^", "");
        editor.cursorIndex = marked.Replace("^", "").IndexOf('|');
        editor.selectIndex = marked.Contains("^") ? marked.Replace("|", "").IndexOf('^') : editor.cursorIndex;
        return editor;
    }

    /// <summary>Throws if either end lies outside the text.</summary>
    private static string Format(TextEditor editor)
    {
        string marked = editor.content.text.Insert(editor.cursorIndex, "|");
        int other = editor.selectIndex > editor.cursorIndex ? editor.selectIndex + 1 : editor.selectIndex;
        return editor.hasSelection ? marked.Insert(other, "^") : marked;
    }
}

namespace VexilEngine
{
    // Text is typed on the on-screen keyboard, which a tap on a field opens.
    public static partial class GUI
    {
        private const int NoMaxLength = -1;

        private static readonly GUIContent maskedContent = new GUIContent();

        public static string TextField(Rect position, string text, GUIStyle style = null) =>
            TextField(position, text, NoMaxLength, style);

        public static string TextField(Rect position, string text, int maxLength, GUIStyle style = null) =>
            EditText(position, GUIContent.Temp(text), false, maxLength, style ?? skin.textField);

        public static string TextField(Rect position, GUIContent content, int maxLength, GUIStyle style) =>
            EditText(position, GUIContent.Temp(content.text, content.image), false, maxLength, style);

        public static string TextArea(Rect position, string text, GUIStyle style = null) =>
            TextArea(position, text, NoMaxLength, style);

        public static string TextArea(Rect position, string text, int maxLength, GUIStyle style = null) =>
            EditText(position, GUIContent.Temp(text), true, maxLength, style ?? skin.textArea);

        public static string PasswordField(Rect position, string password, char maskChar, GUIStyle style = null) =>
            PasswordField(position, password, maskChar, NoMaxLength, style);

        /// <summary>Shows only the mask.</summary>
        public static string PasswordField(
            Rect position, string password, char maskChar, int maxLength, GUIStyle style = null)
        {
            GUIContent content = GUIContent.Temp(password);
            int id = GUIUtility.GetControlID(FocusType.Keyboard);
            bool typing = DoTextField(position, id, content, false, maxLength, style ?? skin.textField, maskChar);
            return typing ? content.text : password;
        }

        private static string EditText(Rect position, GUIContent content, bool multiline, int maxLength, GUIStyle style)
        {
            int id = GUIUtility.GetControlID(FocusType.Keyboard, position);
            DoTextField(position, id, content, multiline, maxLength, style, null);
            return content.text;
        }

        /// <summary>Edits the content's text in place. True on a repaint that takes it from the keyboard.</summary>
        private static bool DoTextField(
            Rect position, int id, GUIContent content, bool multiline, int maxLength, GUIStyle style, char? mask)
        {
            GUIUtility.CheckOnGUI();
            content.text = Truncate(content.text ?? "", maxLength);

            TextEditor editor = GUIUtility.GetState<TextEditor>(id);
            editor.content.text = content.text;
            editor.SaveBackup();
            editor.position = position;
            editor.style = style;
            editor.multiline = multiline;
            editor.maxLength = maxLength;
            editor.isPassword = mask.HasValue;
            editor.controlId = id;
            editor.ClampPos();

            ShieldScene(position);
            if (Event.current.type == EventType.MouseDown && ContainsMouse(position))
                OpenKeyboard(editor);
            else if (Event.current.GetTypeForControl(id) == EventType.MouseUp)
                ReleaseMouse(id);
            if (!isRepaint)
                return false;

            bool typing = ReadKeyboard(editor, content, maxLength);
            if (mask.HasValue)
                maskedContent.text = new string(mask.Value, content.text.Length);
            style.Draw(position, mask.HasValue ? maskedContent : content, id);
            return typing;
        }

        private static void OpenKeyboard(TextEditor editor)
        {
            if (GUIUtility.keyboardControl != editor.controlId)
                GUIUtility.keyboardControl = editor.controlId;
            editor.OpenKeyboard();
            CaptureMouse(editor.controlId);
        }

        private static bool ReadKeyboard(TextEditor editor, GUIContent content, int maxLength)
        {
            if (!editor.FollowKeyboard())
                return false;

            content.text = editor.TakeTypedText(Truncate(editor.keyboardOnScreen.text, maxLength));
            if (editor.keyboardOnScreen.done)
            {
                editor.keyboardOnScreen = null;
                changed = true;
            }
            return true;
        }

        private static string Truncate(string text, int maxLength) =>
            maxLength >= 0 && text.Length > maxLength
                ? text.Substring(0, TextBoundaries.CharacterStart(text, maxLength))
                : text;
    }
}

namespace VexilEngine
{
    /// <summary>
    /// Finds the ends of characters, words and lines. Every result lies between 0 and the text's length.
    /// </summary>
    internal static class TextBoundaries
    {
        private enum CharacterClass
        {
            LetterLike = 0,
            Symbol = 1,
            WhiteSpace = 3,
        }

        /// <summary>The start of the character that p stands in, which may take two places in the text.</summary>
        public static int CharacterStart(string text, int p)
        {
            p = Mathf.Max(0, Mathf.Min(p, text.Length));
            bool splitsPair = p > 0 && p < text.Length && char.IsSurrogatePair(text[p - 1], text[p]);
            return splitsPair ? p - 1 : p;
        }

        public static int PreviousCharacter(string text, int p) => CharacterStart(text, p - 1);

        public static int NextCharacter(string text, int p) =>
            Mathf.Min(CharacterStart(text, p + 1) > p ? p + 1 : p + 2, text.Length);

        /// <summary>The end of the next word.</summary>
        public static int FindNextSeparator(string text, int p)
        {
            while (p < text.Length && !IsWordChar(text[p]))
                p++;
            while (p < text.Length && IsWordChar(text[p]))
                p++;
            return p;
        }

        /// <summary>The start of the previous word.</summary>
        public static int FindPrevSeparator(string text, int p)
        {
            while (p > 0 && !IsWordChar(text[p - 1]))
                p--;
            while (p > 0 && IsWordChar(text[p - 1]))
                p--;
            return p;
        }

        public static int FindStartOfNextWord(string text, int p)
        {
            if (p == text.Length)
                return p;
            if (text[p] == '\t' || text[p] == '\n')
                return p + 1;
            if (ClassifyChar(text[p]) != CharacterClass.WhiteSpace)
                p = FindEndOfClass(text, p, 1);
            return p < text.Length && text[p] == ' ' ? FindEndOfClass(text, p, 1) : p;
        }

        public static int FindEndOfPreviousWord(string text, int p)
        {
            if (p == 0)
                return p;
            p--;
            while (p > 0 && text[p] == ' ')
                p--;
            return ClassifyChar(text[p]) == CharacterClass.WhiteSpace ? p : FindEndOfClass(text, p, -1);
        }

        /// <summary>
        /// The far edge, in direction 1 or -1, of the run of like characters that holds the one at p.
        /// </summary>
        public static int FindEndOfClass(string text, int p, int direction)
        {
            if (p < 0 || p >= text.Length)
                return p < 0 ? 0 : text.Length;

            CharacterClass run = ClassifyChar(text[p]);
            while (p >= 0 && p < text.Length && ClassifyChar(text[p]) == run)
                p += direction;
            return direction > 0 ? p : p + 1;
        }

        /// <summary>Just after the last line feed before p.</summary>
        public static int LineStart(string text, int p) => p > 0 ? text.LastIndexOf('\n', p - 1) + 1 : 0;

        /// <summary>The first line feed from p on, or the end of the text.</summary>
        public static int LineEnd(string text, int p)
        {
            int lineFeed = p < text.Length ? text.IndexOf('\n', p) : -1;
            return lineFeed < 0 ? text.Length : lineFeed;
        }

        /// <summary>Just after the first line feed from p on, or the end of the text.</summary>
        public static int NextLineStart(string text, int p) => Mathf.Min(LineEnd(text, p) + 1, text.Length);

        private static bool IsWordChar(char c) => char.IsLetterOrDigit(c) || c == '\'';

        private static CharacterClass ClassifyChar(char c)
        {
            if (char.IsWhiteSpace(c))
                return CharacterClass.WhiteSpace;
            return IsWordChar(c) ? CharacterClass.LetterLike : CharacterClass.Symbol;
        }
    }
}

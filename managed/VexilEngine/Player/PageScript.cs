using System;
using System.Collections;
using System.Globalization;

namespace VexilEngine
{
    /// <summary>Writes values as literals of a web page's script language.</summary>
    internal static class PageScript
    {
        public static string ListOf(IList values)
        {
            var literals = new string[values.Count];
            for (int i = 0; i < literals.Length; i++)
                literals[i] = ObjectToScriptLiteral(values[i]);
            return string.Join(", ", literals);
        }

        public static string ObjectToScriptLiteral(object value)
        {
            if (value == null)
                return "null";
            if (value is IList list)
                return $"[{ListOf(list)}]";

            string text = Convert.ToString(value, CultureInfo.InvariantCulture);
            return IsNumber(value) ? text : $"\"{Escape(text)}\"";
        }

        private static bool IsNumber(object value) => value.GetType().IsPrimitive && !(value is bool || value is char);

        private static string Escape(string text) =>
            text.Replace("\\", "\\\\").Replace("\"", "\\\"").Replace("\n", "\\n").Replace("\r", "\\r");
    }
}

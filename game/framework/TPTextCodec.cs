using System;
using System.Globalization;
using VexilEngine;

/// Turns vectors and arrays into one line of text and back, the same in every locale. Nothing is quoted or escaped.
/// The parsers take a string; an empty one gives a zero vector or a null array.
public static class TPTextCodec
{
    const char ItemSeparator = ',';
    const char ListSeparator = '#';
    static readonly CultureInfo Invariant = CultureInfo.InvariantCulture;

    public static string FormatVector2(Vector2 v) => FormatFloats(v.x, v.y);

    public static string FormatVector3(Vector3 v) => FormatFloats(v.x, v.y, v.z);

    public static Vector2 ParseVector2(object text)
    {
        float[] values = ParseFloats(text, 2);
        return new Vector2(values[0], values[1]);
    }

    public static Vector3 ParseVector3(object text)
    {
        float[] values = ParseFloats(text, 3);
        return new Vector3(values[0], values[1], values[2]);
    }

    public static string FormatVector2Array(Vector2[] items) => Join(items, ListSeparator, FormatVector2);

    public static Vector2[] ParseVector2Array(object text) => Split(text, ListSeparator, ParseVector2);

    public static string FormatVector3Array(Vector3[] items) => Join(items, ListSeparator, FormatVector3);

    public static Vector3[] ParseVector3Array(object text) => Split(text, ListSeparator, ParseVector3);

    public static string FormatIntArray(int[] items) => Join(items, ItemSeparator, item => item.ToString(Invariant));

    public static int[] ParseIntArray(object text) => Split(text, ItemSeparator, part => int.Parse(part, Invariant));

    public static string FormatBoolArray(bool[] items) => Join(items, ItemSeparator, item => item ? "1" : "0");

    public static bool[] ParseBoolArray(object text) =>
        Split(text, ItemSeparator, part => int.Parse(part, Invariant) != 0);

    public static string FormatStringArray(string[] items) => Join(items, ItemSeparator, item => item);

    public static string[] ParseStringArray(object text) => Split(text, ItemSeparator, part => part);

    static string FormatFloats(params float[] values) =>
        Join(values, ItemSeparator, value => value.ToString(Invariant));

    /// Missing components stay 0 and extra ones are ignored.
    static float[] ParseFloats(object text, int count)
    {
        var values = new float[count];
        string[] parts = ParseStringArray(text) ?? new string[0];
        for (int i = 0; i < Math.Min(count, parts.Length); i++)
            values[i] = float.Parse(parts[i], Invariant);
        return values;
    }

    static string Join<T>(T[] items, char separator, Converter<T, string> format)
    {
        return items == null ? "" : string.Join(separator.ToString(), Array.ConvertAll(items, format));
    }

    static T[] Split<T>(object text, char separator, Converter<string, T> parse)
    {
        var line = (string)text;
        return string.IsNullOrEmpty(line) ? null : Array.ConvertAll(line.Split(separator), parse);
    }
}

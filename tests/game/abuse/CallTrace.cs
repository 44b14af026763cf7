using System;
using System.IO;
using System.Reflection;
using Object = VexilEngine.Object;

/// With VEXIL_TRACE set, prints each random call before it is made, indented by its depth in callbacks.
public static class CallTrace
{
    const int Longest = 30;

    static readonly TextWriter output = Environment.GetEnvironmentVariable("VEXIL_TRACE") == null
        ? null
        : new StreamWriter(Console.OpenStandardError()) { AutoFlush = true };

    public static void Write(int depth, string callback, MethodBase member, object receiver, object[] arguments)
    {
        if (output == null)
            return;
        string target = ReferenceEquals(receiver, null) ? member.DeclaringType.Name : Describe(receiver);
        output.WriteLine($"{new string(' ', 2 * depth)}{callback}> {target}.{member.Name}({DescribeAll(arguments)})");
    }

    static string DescribeAll(Array values)
    {
        var texts = new string[values.Length];
        for (int i = 0; i < texts.Length; i++)
            texts[i] = Describe(values.GetValue(i));
        return string.Join(", ", texts);
    }

    /// Calls nothing in the engine, so that a traced run is the same run.
    static string Describe(object value)
    {
        if (ReferenceEquals(value, null))
            return "null";
        if (value is Object)
            return $"{value.GetType().Name}#{value.GetHashCode()}";
        if (value is string text)
            return $"\"{Printable(text.Substring(0, Math.Min(text.Length, Longest)))}\"";
        if (value is Array array)
            return array.Length > Longest ? $"[{array.Length} elements]" : $"[{DescribeAll(array)}]";
        return value is ValueType || value is Type ? value.ToString() : value.GetType().Name;
    }

    static string Printable(string text) =>
        new string(Array.ConvertAll(text.ToCharArray(), c => c < ' ' || c > '~' ? '?' : c));
}

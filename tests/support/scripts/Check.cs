using System;
using VexilEngine;

/// <summary>Assertions for script tests. The first that fails ends the test.</summary>
public static class Check
{
    public static void True(bool condition, string what = "the condition")
    {
        if (!condition)
            throw new Exception($"expected {what} to hold");
    }

    public static void False(bool condition, string what = "the condition") => True(!condition, what + " not");

    public static void Equal<T>(T expected, T actual, string what = "")
    {
        if (!Equals(expected, actual))
            Mismatch(expected, actual, what);
    }

    public static void Equal<T>(T[] expected, T[] actual, string what = "")
    {
        int length = expected?.Length ?? -1;
        Equal(length, actual?.Length ?? -1, what + " length");
        for (int i = 0; i < length; i++)
            Equal(expected[i], actual[i], $"{what}[{i}]");
    }

    public static void Near(float expected, float actual, float tolerance = 1e-4f, string what = "")
    {
        if (!(Mathf.Abs(expected - actual) <= tolerance))
            Mismatch(expected, actual, what);
    }

    public static void Near(Vector3 expected, Vector3 actual, float tolerance = 1e-4f, string what = "")
    {
        if (!(Vector3.Distance(expected, actual) <= tolerance))
            Mismatch(InFull(expected), InFull(actual), what);
    }

    /// <summary>With a message, the exception must carry exactly that.</summary>
    public static void Throws<T>(Action action, string message = null) where T : Exception
    {
        try
        {
            action();
        }
        catch (T exception)
        {
            Equal(message ?? exception.Message, exception.Message);
            return;
        }
        throw new Exception("expected a " + typeof(T).Name);
    }

    private static string InFull(Vector3 v) => $"({v.x}, {v.y}, {v.z})";

    private static void Mismatch(object expected, object actual, string what) =>
        throw new Exception($"{what} expected <{expected ?? "null"}> but was <{actual ?? "null"}>");
}

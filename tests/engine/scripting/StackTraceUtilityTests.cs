using System;
using VexilEngine;

public class StackTraceUtilityTests : ScriptTest
{
    public void TidiesTraces()
    {
        StackTraceUtility.SetProjectFolder("/project/");
        Tidy(null, true, "");
        Tidy("  at T.M () [0x0001c] in /project/game/T.cs:7 \n\n", true, "T.M () (at game/T.cs:7)\n");
        Tidy("  at T.M (System.Int32[] a) [0x00000] in <5f3a>:0 ", true, "T.M (System.Int32[] a)\n");
        Tidy("  at (wrapper managed-to-native) VexilEngine.Object.get_name()\nT:M()", false, "T:M()\n");
        Tidy("System.A:B()\nSystem.C:D() (at c.cs:1)\nT:M()", true, "System.C:D()\nT:M()\n");
        Tidy("System.A:B()\nSystem.C:D()\nT:M()", false, "System.A:B()\nSystem.C:D()\nT:M()\n");
        Tidy("T:M()\nVexilEngine.SetupCoroutine:InvokeMember()\nU:N()", true, "T:M()\n");
    }

    public void DescribesTheInnermostExceptionAndListsTheOthers()
    {
        var thrown = new Exception("outer", new InvalidOperationException("  ", new FormatException("inner")));
        StackTraceUtility.ExtractStringFromExceptionInternal(thrown, out string message, out string trace);
        Check.Equal("FormatException: inner", message);
        string lines = trace.Replace("\n\n", "\n");
        Check.True(lines.Contains("Rethrow as InvalidOperationException\nRethrow as Exception: outer\n"), trace);
        Check.True(trace.Contains("StackTraceUtilityTests:DescribesTheInnermostExceptionAndListsTheOthers()"), trace);
        Check.Throws<ArgumentException>(() => StackTraceUtility.ExtractStringFromException("text"));
    }

    private static void Tidy(string raw, bool strip, string expected) =>
        Check.Equal(expected, StackTraceUtility.PostprocessStacktrace(raw, strip));
}

using System;
using NUnit.Framework;

namespace VexilEngine.Tests
{
    [TestFixture]
    public class StackTraceUtilityTests
    {
        [TestCase(null, true, "")]
        [TestCase("  at T.M () [0x0001c] in /project/game/T.cs:7 \n\n", true, "T.M () (at game/T.cs:7)\n")]
        [TestCase("  at T.M (System.Int32[] a) [0x00000] in <5f3a>:0 ", true, "T.M (System.Int32[] a)\n")]
        [TestCase("  at (wrapper managed-to-native) VexilEngine.Object.get_name()\nT:M()", false, "T:M()\n")]
        [TestCase("System.A:B()\nSystem.C:D() (at c.cs:1)\nT:M()", true, "System.C:D()\nT:M()\n")]
        [TestCase("System.A:B()\nSystem.C:D()\nT:M()", false, "System.A:B()\nSystem.C:D()\nT:M()\n")]
        [TestCase("T:M()\nVexilEngine.SetupCoroutine:InvokeMember()\nU:N()", true, "T:M()\n")]
        public void TidiesTraces(string raw, bool strip, string expected)
        {
            StackTraceUtility.SetProjectFolder("/project/");
            Assert.AreEqual(expected, StackTraceUtility.PostprocessStacktrace(raw, strip));
        }

        [Test]
        public void DescribesTheInnermostExceptionAndListsTheOthers()
        {
            var thrown = new Exception("outer", new InvalidOperationException("  ", new FormatException("inner")));
            StackTraceUtility.ExtractStringFromExceptionInternal(thrown, out string message, out string trace);
            Assert.AreEqual("FormatException: inner", message);
            StringAssert.IsMatch("Rethrow as InvalidOperationException\n+Rethrow as Exception: outer\n", trace);
            StringAssert.Contains("StackTraceUtilityTests:DescribesTheInnermostExceptionAndListsTheOthers()", trace);
            Assert.Throws<ArgumentException>(() => StackTraceUtility.ExtractStringFromException("text"));
        }
    }
}

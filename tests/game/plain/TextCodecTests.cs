using System;
using System.Globalization;
using System.Threading;
using NUnit.Framework;
using VexilEngine;

[TestFixture]
public class TextCodecTests
{
    [Test]
    public void VectorsSurviveALocaleWithADecimalComma()
    {
        CultureInfo culture = Thread.CurrentThread.CurrentCulture;
        Thread.CurrentThread.CurrentCulture = new CultureInfo("de-DE");
        try
        {
            Vector3[] vectors = { new Vector3(1.5f, -2, 0.25f), Vector3.up };
            string text = TPTextCodec.FormatVector3Array(vectors);
            Assert.AreEqual("1.5,-2,0.25#0,1,0", text);
            Assert.AreEqual(vectors, TPTextCodec.ParseVector3Array(text));
        }
        finally
        {
            Thread.CurrentThread.CurrentCulture = culture;
        }
    }

    [Test]
    public void ItemsAreSeparatedByCommasAndVectorsByHashes()
    {
        Vector2[] vectors = { new Vector2(1, -2), new Vector2(0.5f, 0) };
        Assert.AreEqual("1,-2#0.5,0", TPTextCodec.FormatVector2Array(vectors));
        Assert.AreEqual(vectors, TPTextCodec.ParseVector2Array("1,-2#0.5,0"));
        Assert.AreEqual("3,-4", TPTextCodec.FormatIntArray(new[] { 3, -4 }));
        Assert.AreEqual("1,0", TPTextCodec.FormatBoolArray(new[] { true, false }));
        Assert.AreEqual("a,,b", TPTextCodec.FormatStringArray(new[] { "a", "", "b" }));
        Assert.AreEqual("", TPTextCodec.FormatIntArray(null));
    }

    [Test]
    public void ToleratesMissingAndExtraComponentsButNotBadNumbers()
    {
        Assert.AreEqual(new Vector3(1, 2, 0), TPTextCodec.ParseVector3("1,2"));
        Assert.AreEqual(new Vector2(1, 2), TPTextCodec.ParseVector2("1,2,junk"));
        Assert.AreEqual(new[] { true, false }, TPTextCodec.ParseBoolArray("2,0"));
        Assert.AreEqual(new[] { "1", "", "2" }, TPTextCodec.ParseStringArray("1,,2"));
        Assert.IsNull(TPTextCodec.ParseIntArray(""));
        Assert.Throws<FormatException>(() => TPTextCodec.ParseIntArray("1,,2"));
        Assert.Throws<InvalidCastException>(() => TPTextCodec.ParseVector2(5));
    }
}

using System;
using VexilEngine;

public class TextCodecTests : ScriptTest
{
    public void VectorsSurviveALocaleWithADecimalComma() => InCulture("de-DE", () =>
    {
        Vector3[] vectors = { new Vector3(1.5f, -2, 0.25f), Vector3.up };
        string text = TPTextCodec.FormatVector3Array(vectors);
        Check.Equal("1.5,-2,0.25#0,1,0", text);
        Check.Equal(vectors, TPTextCodec.ParseVector3Array(text));
    });

    public void ItemsAreSeparatedByCommasAndVectorsByHashes()
    {
        Vector2[] vectors = { new Vector2(1, -2), new Vector2(0.5f, 0) };
        Check.Equal("1,-2#0.5,0", TPTextCodec.FormatVector2Array(vectors));
        Check.Equal(vectors, TPTextCodec.ParseVector2Array("1,-2#0.5,0"));
        Check.Equal("3,-4", TPTextCodec.FormatIntArray(new[] { 3, -4 }));
        Check.Equal("1,0", TPTextCodec.FormatBoolArray(new[] { true, false }));
        Check.Equal("a,,b", TPTextCodec.FormatStringArray(new[] { "a", "", "b" }));
        Check.Equal("", TPTextCodec.FormatIntArray(null));
    }

    public void ToleratesMissingAndExtraComponentsButNotBadNumbers()
    {
        Check.Equal(new Vector3(1, 2, 0), TPTextCodec.ParseVector3("1,2"));
        Check.Equal(new Vector2(1, 2), TPTextCodec.ParseVector2("1,2,junk"));
        Check.Equal(new[] { true, false }, TPTextCodec.ParseBoolArray("2,0"));
        Check.Equal(new[] { "1", "", "2" }, TPTextCodec.ParseStringArray("1,,2"));
        Check.Equal(null, TPTextCodec.ParseIntArray(""));
        Check.Throws<FormatException>(() => TPTextCodec.ParseIntArray("1,,2"));
        Check.Throws<InvalidCastException>(() => TPTextCodec.ParseVector2(5));
    }
}

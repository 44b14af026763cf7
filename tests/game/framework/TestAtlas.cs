using System.Collections.Generic;
using VexilEngine;

/// A sprite manager whose first four cells are the single colours of the test atlas.
public class TestAtlas : TPSpriteManager
{
    public const int Red = 0, Green = 1, Blue = 2, White = 3;
    /// All four colours.
    public const int Whole = 4;
    /// White, and twice as high as wide.
    public const int Narrow = 5;
    /// Of the second material.
    public const int Magenta = 6;

    /// Every glyph made so far. The digit 1 is narrow, and there are no signs but the point.
    public readonly List<TPSpriteData> glyphs = new List<TPSpriteData>();

    public override float GetSpaceWidth() => 0.25f;
    public override TPSpriteData CreateDigitGlyph(int digit) => CreateGlyph(digit == 1 ? Narrow : White);
    public override TPSpriteData CreatePeriodGlyph() => CreateGlyph(White);

    protected override void DefineCells()
    {
        for (int cell = Red; cell <= White; cell++)
            AddCells(new TPSpriteCell(0, new Rect(cell % 2 * 0.5f, cell / 2 * 0.5f, 0.5f, 0.5f)));
        AddCells(new[] { 0, 0, 1 },
                 new[] { new Rect(0, 0, 1, 1), new Rect(0.6f, 0.5f, 0.25f, 0.5f), new Rect(0, 0, 1, 1) });
    }

    protected override void DefineAnimations()
    {
        AddAnimations(new TPSpriteAnimationSetInfo("Lamp", new TPSpriteAnimationInfo("Cycle", 0.25f, 0, 1, 2, 3)), null,
                      new TPSpriteAnimationSetInfo("Lamp", new TPSpriteAnimationInfo("Still", 1, Blue)));
    }

    void Awake() => materials = new[] { (Material)Resources.Load("Atlas"), (Material)Resources.Load("Magenta") };

    TPSpriteData CreateGlyph(int cell)
    {
        glyphs.Add(Create(cell));
        return glyphs[glyphs.Count - 1];
    }
}

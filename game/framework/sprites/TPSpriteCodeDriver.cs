using System.Collections;
using System.Collections.Generic;
using VexilEngine;

/// A short text of digits and signs, drawn as a row of sprites that programs move, turn, scale and colour as one.
/// A new text is laid out about the origin and joins the driver when that next moves. Call `Release` when done.
public class TPSpriteCodeDriver : TPObjectCell2
{
    // Where the text lies, from the next `SetText` on. With neither it starts at the driver's origin.
    public bool centered;
    public bool rightAligned;

    readonly List<TPSpriteData> glyphs = new List<TPSpriteData>();
    /// Of each glyph's left edge along the driver's x axis, in quad widths.
    readonly List<float> glyphOffsets = new List<float>();
    /// Transparent until the driver is given a colour.
    Color color;
    /// The glyphs have to be placed again.
    bool textChanged;

    public TPSpriteCodeDriver(TPObjectSuper host) : base(host)
    {
        SetSpriteData(new TPSpriteData(TPSpriteGlobals.manager));
        RunNew(FollowProgram);
    }

    /// Characters that the current manager has no glyph for are skipped.
    public void SetText(string text)
    {
        ClearText();
        TPSpriteManager manager = TPSpriteGlobals.manager;
        if (text == null || manager == null || GetSpriteData() == null)
            return;

        float pen = 0;
        foreach (char character in text)
        {
            if (character == ' ')
                pen += manager.GetSpaceWidth();
            else
                AddGlyph(ref pen, CreateGlyph(manager, character));
        }
        if (centered || rightAligned)
            ShiftGlyphs(centered ? -pen / 2 : -pen);
    }

    public void ClearText()
    {
        if (glyphs.Count > 0 && GetParentTransform() == null)
            textChanged = true;
        foreach (TPSpriteData glyph in glyphs)
            glyph.Release();
        glyphs.Clear();
        glyphOffsets.Clear();
    }

    public override void Release()
    {
        ClearText();
        base.Release();
    }

    protected override void OnSetPosition(TPCode code, Vector3 position)
    {
        base.OnSetPosition(code, position);
        textChanged = true;
    }

    protected override void OnSetRotation(TPCode code, Quaternion rotation)
    {
        base.OnSetRotation(code, rotation);
        textChanged = true;
    }

    protected override void OnSetScale(TPCode code, Vector3 scale)
    {
        base.OnSetScale(code, scale);
        textChanged = true;
    }

    protected override void OnSetColor(TPCode code, Color value)
    {
        if (value.Equals(color))
            return;
        color = value;
        foreach (TPSpriteData glyph in glyphs)
            glyph.color = value;
    }

    static TPSpriteData CreateGlyph(TPSpriteManager manager, char character)
    {
        switch (character)
        {
            case '(': case '[': case '{': return manager.CreateOpenGlyph();
            case ')': case ']': case '}': return manager.CreateCloseGlyph();
            case '*': case 'X': case 'x': return manager.CreateTimesGlyph();
            case '<': return manager.CreateLessGlyph();
            case '>': return manager.CreateGreaterGlyph();
            case '=': return manager.CreateEqualsGlyph();
            case '%': return manager.CreatePercentGlyph();
            case '$': return manager.CreateDollarGlyph();
            case '#': return manager.CreateHashGlyph();
            case '.': return manager.CreatePeriodGlyph();
            case ',': return manager.CreateCommaGlyph();
            case '/': return manager.CreateSlashGlyph();
            case '-': return manager.CreateMinusGlyph();
            case '+': return manager.CreatePlusGlyph();
            default: return character >= '0' && character <= '9' ? manager.CreateDigitGlyph(character - '0') : null;
        }
    }

    static float GetGlyphAdvance(TPSpriteData glyph) => glyph.cell != null ? glyph.cell.QuadSize.x : 0;

    void AddGlyph(ref float pen, TPSpriteData glyph)
    {
        if (glyph == null)
            return;
        glyph.SetAnchor(TPSpriteAnchor.Left);
        glyph.color = color;
        glyph.position = Vector3.right * pen;
        if (GetParentTransform() != null)
        {
            glyph.SetParentTransform(GetParentTransform());
            glyph.position = GetSpriteData().LocalTransformPoint(Vector3.right * pen);
            glyph.scale = GetSpriteData().scale;
        }
        glyphs.Add(glyph);
        glyphOffsets.Add(pen);
        pen += GetGlyphAdvance(glyph);
    }

    void ShiftGlyphs(float offset)
    {
        for (int i = 0; i < glyphs.Count; i++)
        {
            glyphOffsets[i] += offset;
            glyphs[i].position = Vector3.right * glyphOffsets[i];
        }
    }

    IEnumerator FollowProgram(TPCode code)
    {
        while (IsRunning(code))
        {
            if (textChanged)
                PlaceGlyphs(GetSpriteData());
            textChanged = false;
            yield return null;
        }
    }

    /// Under a transform the glyphs hang beside the driver's record; otherwise they lie in the world.
    void PlaceGlyphs(TPSpriteData origin)
    {
        origin.ForceUpdate();
        bool inWorld = origin.parentTransform == null;
        for (int i = 0; i < glyphs.Count; i++)
        {
            Vector3 offset = Vector3.right * glyphOffsets[i];
            Vector3 place = inWorld ? origin.TransformPoint(offset) : origin.LocalTransformPoint(offset);
            glyphs[i].SetPose(place, origin.rotation, origin.scale);
        }
    }
}

using System;
using System.Collections.Generic;
using VexilEngine;

/// What there is to show: the cells, animations and glyphs that a subclass defines. Lookups give null for what is not
/// there.
public partial class TPSpriteManager
{
    readonly List<TPSpriteCell> cells = new List<TPSpriteCell>();
    readonly Dictionary<string, TPSpriteAnimationSet> setsByName = new Dictionary<string, TPSpriteAnimationSet>();
    TPSpriteAnimationSet[] setsByIndex = new TPSpriteAnimationSet[0];

    public TPSpriteCell GetCell(int index) => index >= 0 && index < cells.Count ? cells[index] : null;

    public TPSpriteAnimationSet GetAnimationSet(int index)
    {
        return index >= 0 && index < setsByIndex.Length ? setsByIndex[index] : null;
    }

    public TPSpriteAnimationSet GetAnimationSet(string name)
    {
        return name != null && setsByName.TryGetValue(name, out TPSpriteAnimationSet set) ? set : null;
    }

    public TPSpriteAnimationSet FindAnimationSet(int index, string name)
    {
        return GetAnimationSet(index) ?? GetAnimationSet(name);
    }

    public void AssignAnimationSet(TPSpriteData record, int index) => record?.SetAnimationSet(GetAnimationSet(index));
    public void AssignAnimationSet(TPSpriteData record, string name) => record?.SetAnimationSet(GetAnimationSet(name));

    /// How far a space moves the pen of a `TPSpriteCodeDriver`, in quad widths.
    public virtual float GetSpaceWidth() => 0;

    // Each gives a new sprite that shows its character, or null if the atlas lacks it.
    public virtual TPSpriteData CreateDigitGlyph(int digit) => null;
    public virtual TPSpriteData CreateOpenGlyph() => null;
    public virtual TPSpriteData CreateCloseGlyph() => null;
    public virtual TPSpriteData CreateLessGlyph() => null;
    public virtual TPSpriteData CreateGreaterGlyph() => null;
    public virtual TPSpriteData CreateEqualsGlyph() => null;
    public virtual TPSpriteData CreatePercentGlyph() => null;
    public virtual TPSpriteData CreateDollarGlyph() => null;
    public virtual TPSpriteData CreateHashGlyph() => null;
    public virtual TPSpriteData CreatePeriodGlyph() => null;
    public virtual TPSpriteData CreateCommaGlyph() => null;
    public virtual TPSpriteData CreateSlashGlyph() => null;
    public virtual TPSpriteData CreateTimesGlyph() => null;
    public virtual TPSpriteData CreateMinusGlyph() => null;
    public virtual TPSpriteData CreatePlusGlyph() => null;

    /// Where a subclass calls `AddCells`, once, as the manager starts.
    protected virtual void DefineCells() { }

    /// Where it then calls `AddAnimations`.
    protected virtual void DefineAnimations() { }

    /// Adds nothing unless there is one rectangle for each layer index.
    protected void AddCells(int[] layerIndices, Rect[] rects)
    {
        if (layerIndices == null || rects == null || layerIndices.Length != rects.Length)
            return;
        for (int i = 0; i < rects.Length; i++)
            cells.Add(new TPSpriteCell(layerIndices[i], rects[i]));
    }

    protected void AddCells(params TPSpriteCell[] added)
    {
        if (added != null)
            cells.AddRange(added);
    }

    /// From now on a set's index is its place among `infos`. Definitions of one name add up to one set; those without
    /// a name are skipped.
    protected void AddAnimations(params TPSpriteAnimationSetInfo[] infos)
    {
        if (infos != null && infos.Length > 0)
            setsByIndex = Array.ConvertAll(infos, DefineSet);
    }

    TPSpriteAnimationSet DefineSet(TPSpriteAnimationSetInfo info)
    {
        if (string.IsNullOrEmpty(info?.name))
            return null;
        TPSpriteAnimationSet set = GetAnimationSet(info.name) ?? new TPSpriteAnimationSet();
        setsByName[info.name] = set;
        foreach (TPSpriteAnimationInfo animation in info.animations ?? new TPSpriteAnimationInfo[0])
        {
            if (!string.IsNullOrEmpty(animation?.name))
                set.Define(animation.name, animation.frameTime, BuildFrames(animation.cells));
        }
        return set;
    }

    TPSpriteCell[] BuildFrames(int[] ids) => ids != null ? Array.ConvertAll(ids, GetCell) : null;
}

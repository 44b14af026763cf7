using System;

/// A `TPSpriteAnimation` as a level stores it.
[Serializable]
public sealed class TPSpriteAnimationInfo
{
    public string name;
    /// Indices into the manager's cells.
    public int[] cells;
    /// Seconds.
    public float frameTime;

    public TPSpriteAnimationInfo(string name, float frameTime, params int[] cells)
    {
        this.name = name;
        this.frameTime = frameTime;
        this.cells = cells;
    }
}

using System;

/// A `TPSpriteAnimationSet` as a level stores it.
[Serializable]
public sealed class TPSpriteAnimationSetInfo
{
    public string name;
    public TPSpriteAnimationInfo[] animations;

    public TPSpriteAnimationSetInfo(string name, params TPSpriteAnimationInfo[] animations)
    {
        this.name = name;
        this.animations = animations;
    }
}

using System.Collections.Generic;

/// The animations of one kind of sprite, by name.
public sealed class TPSpriteAnimationSet
{
    readonly Dictionary<string, TPSpriteAnimation> animations = new Dictionary<string, TPSpriteAnimation>();

    /// The first that came with frames; null until then.
    public TPSpriteAnimation defaultAnimation { get; private set; }

    /// Null for an unknown name.
    public TPSpriteAnimation Find(string name)
    {
        return name != null && animations.TryGetValue(name, out TPSpriteAnimation found) ? found : null;
    }

    /// Defining a name again changes its animation in place, also for the sprites that are playing it.
    public void Define(string name, float frameTime, TPSpriteCell[] frames)
    {
        TPSpriteAnimation animation = Find(name);
        if (animation == null)
        {
            animations[name] = animation = new TPSpriteAnimation();
            if (defaultAnimation == null && frames != null)
                defaultAnimation = animation;
        }
        animation.frameTime = frameTime;
        animation.frames = frames;
    }
}

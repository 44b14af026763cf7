using System;

/// The order in which a sprite shows the frames of an animation. `Loop` combines with each of the others.
[Flags]
public enum TPSpritePlayMode
{
    Idle = 0,
    Forward = 1,
    Reverse = 2,
    /// Forward, then back.
    PingPong = Forward | Reverse,
    Loop = 4,
}

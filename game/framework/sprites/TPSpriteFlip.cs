using System;

/// How a sprite mirrors its cell.
[Flags]
public enum TPSpriteFlip
{
    None = 0,
    Horizontal = 1,
    Vertical = 2,
    Both = Horizontal | Vertical,
}

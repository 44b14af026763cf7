using System;

/// Which edges of a quad lie on its sprite's origin. An axis with neither edge, or with both, is centred.
[Flags]
public enum TPSpriteAnchor
{
    Center = 0,
    Bottom = 0x01,
    Top = 0x02,
    Left = 0x10,
    Right = 0x20,
}

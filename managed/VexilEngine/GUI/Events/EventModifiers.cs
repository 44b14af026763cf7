using System;

namespace VexilEngine
{
    /// <summary>The modifier keys that are held.</summary>
    [Flags]
    public enum EventModifiers
    {
        None = 0,
        Shift = 1,
        Control = 2,
        Alt = 4,
        Command = 8,
        CapsLock = 32,
    }
}

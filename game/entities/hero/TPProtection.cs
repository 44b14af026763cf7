using System;

/// The reasons for which nothing hurts the hero. Each is begun and ended by its own cause, so they may overlap.
[Flags]
public enum TPProtection
{
    None = 0,
    /// He blinks after a hit.
    Hit = 1,
    /// From the throw of a flare to the end of its blast.
    Flare = 2,
    /// He is getting clear of a burning vehicle.
    Wreck = 4,
    /// The game is being suspended, or has only just been resumed.
    Suspension = 8,
}

/// The difficulty. Each has its own hit points, phase table and records.
public enum TPGameMode
{
    /// Nothing has been chosen yet.
    None = 0,
    /// No domes, but five flares, which also absorb hits.
    Easy = 1,
    Normal = 2,
    Hard = 3,
}

public static class TPGameModes
{
    /// The value that belongs to a difficulty. Without one, the easy value.
    public static T Choose<T>(this TPGameMode mode, T easy, T normal, T hard)
    {
        if (mode == TPGameMode.Hard)
            return hard;
        return mode == TPGameMode.Normal ? normal : easy;
    }
}

using System;

/// The generator that the game's scripts keep beside the engine's.
public static class GameRandom
{
    static Random Seed(int seed)
    {
        var random = new Random(seed);
        Type.GetType("TPObjectFactory, halvane", true).GetField("random").SetValue(null, random);
        return random;
    }
}

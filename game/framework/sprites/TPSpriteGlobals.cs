/// Where sprites find the one manager that draws them.
public static class TPSpriteGlobals
{
    /// Null until a manager has started.
    public static TPSpriteManager manager;

    /// Gives back whatever memory the sprites, the pools and the unused assets can spare.
    public static void Compact()
    {
        if (manager != null)
            manager.Compact();
        TPObjectFactory.ReleaseUnused();
    }
}

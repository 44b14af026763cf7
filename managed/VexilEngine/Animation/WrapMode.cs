namespace VexilEngine
{
    /// <summary>What an animation or a curve does beyond its ends.</summary>
    public enum WrapMode
    {
        Default = 0,
        Once = 1,
        Loop = 2,
        PingPong = 4,
        ClampForever = 8,
    }
}

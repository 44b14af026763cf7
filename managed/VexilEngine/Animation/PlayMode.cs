namespace VexilEngine
{
    /// <summary>What playing a clip does to the clips that already play.</summary>
    public enum PlayMode
    {
        StopSameLayer = 0,
        Queue = 1,
        StopAll = 4,
    }
}

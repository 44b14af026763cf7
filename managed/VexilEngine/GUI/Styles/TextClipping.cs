namespace VexilEngine
{
    /// <summary>What becomes of a content that is larger than its rectangle.</summary>
    internal enum TextClipping
    {
        Overflow = 0,
        Clip = 1,
    }
}

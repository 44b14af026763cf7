namespace VexilEngine
{
    /// <summary>Where a content's image goes, relative to its text.</summary>
    internal enum ImagePosition
    {
        ImageLeft = 0,
        ImageAbove = 1,
        ImageOnly = 2,
        TextOnly = 3,
    }
}

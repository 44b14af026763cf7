namespace VexilEngine
{
    /// <summary>How an image is fitted to a rectangle of another shape.</summary>
    public enum ScaleMode
    {
        StretchToFill = 0,
        ScaleAndCrop = 1,
        ScaleToFit = 2,
    }
}

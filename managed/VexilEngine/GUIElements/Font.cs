namespace VexilEngine
{
    /// <summary>A bitmap font, stored as an asset.</summary>
    public sealed class Font : Object
    {
        private Font() { }
    }
}

namespace VexilEngine
{
    /// <summary>A picture stored as an asset.</summary>
    public class Texture2D : Texture
    {
        internal Texture2D() { }
    }
}

namespace VexilEngine
{
    /// <summary>A screen size in pixels.</summary>
    public struct Resolution
    {
        public int width;
        public int height;
    }
}

namespace VexilEngine
{
    /// <summary>A set of layers, one bit each.</summary>
    public struct LayerMask
    {
        public int value;
    }
}

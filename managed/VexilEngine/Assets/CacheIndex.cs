namespace VexilEngine
{
    /// <summary>Names one entry of the download cache.</summary>
    public struct CacheIndex
    {
        public string name;
    }
}

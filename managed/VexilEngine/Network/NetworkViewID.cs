namespace VexilEngine
{
    /// <summary>Names the same network view for all players.</summary>
    public struct NetworkViewID
    {
        public readonly uint levelPrefix;
        public readonly uint number;

        /// <summary>1 for a view that is part of a level, 0 for one that was made at run time.</summary>
        public readonly uint type;
    }
}

namespace VexilEngine
{
    /// <summary>One member of a network session.</summary>
    public struct NetworkPlayer
    {
        /// <summary>0 for the server, and from 1 up for its clients.</summary>
        public readonly int id;
    }
}

namespace VexilEngine
{
    /// <summary>When a message was sent, by whom, and to which view.</summary>
    public struct NetworkMessageInfo
    {
        /// <summary>In seconds, on this player's network clock.</summary>
        public readonly double timestamp;
        public readonly NetworkPlayer sender;
        public readonly NetworkViewID viewID;
    }
}

namespace VexilEngine
{
    /// <summary>When a message was sent, by whom, and to which view.</summary>
    public struct NetworkMessageInfo
    {
        /// <summary>In seconds, on this player's network clock.</summary>
        public readonly double timestamp;

        /// <summary>To a client this is always the server, which passes on what the other clients send.</summary>
        public readonly NetworkPlayer sender;
        public readonly NetworkViewID viewID;
    }
}

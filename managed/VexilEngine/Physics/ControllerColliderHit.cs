namespace VexilEngine
{
    /// <summary>What OnControllerColliderHit is told. The engine fills it in. Other characters are not reported: one who
    /// stands on them can tell that from its transform, which by LateUpdate has not fallen.</summary>
    public sealed class ControllerColliderHit
    {
        public readonly CharacterController controller;

        /// <summary>What it ran into.</summary>
        public readonly Collider collider;

        public readonly Vector3 point;

        /// <summary>Points toward the character.</summary>
        public readonly Vector3 normal;

        /// <summary>Of the stretch of the move that ended at the collider.</summary>
        public readonly Vector3 moveDirection;

        /// <summary>How long that stretch would have been.</summary>
        public readonly float moveLength;

        private ControllerColliderHit() { }
    }
}

namespace VexilEngine
{
    /// <summary>One point at which two colliders touch, in world space.</summary>
    public struct ContactPoint
    {
        public readonly Vector3 point;

        /// <summary>Points away from the other collider.</summary>
        public readonly Vector3 normal;

        public readonly Collider thisCollider;
        public readonly Collider otherCollider;
    }
}

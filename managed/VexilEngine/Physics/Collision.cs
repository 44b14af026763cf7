namespace VexilEngine
{
    /// <summary>What OnCollisionEnter, OnCollisionStay and OnCollisionExit are told. The engine fills it in.</summary>
    public sealed class Collision
    {
        /// <summary>What the receiver hit.</summary>
        public readonly Collider collider;

        /// <summary>The body of that collider; null if it is static.</summary>
        public readonly Rigidbody rigidbody;

        /// <summary>How the other side moved against the receiver before the step.</summary>
        public readonly Vector3 relativeVelocity;

        /// <summary>Empty on exit.</summary>
        public readonly ContactPoint[] contacts;

        private Collision() { }
    }
}

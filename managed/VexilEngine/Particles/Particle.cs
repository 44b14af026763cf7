namespace VexilEngine
{
    /// <summary>A copy of one live particle.</summary>
    public struct Particle
    {
        public Vector3 position;
        public Vector3 velocity;
        public float size;
        public float rotation;
        public float angularVelocity;

        /// <summary>Seconds of life that are left.</summary>
        public float energy;

        public float startEnergy;
        public Color color;
    }
}

namespace VexilEngine
{
    /// <summary>One accelerometer sample.</summary>
    public struct AccelerationEvent
    {
        private Vector3 m_Acceleration;
        private float m_DeltaTime;

        /// <summary>In multiples of gravity.</summary>
        public Vector3 acceleration => m_Acceleration;

        /// <summary>Seconds since the sample before.</summary>
        public float deltaTime => m_DeltaTime;
    }
}

namespace VexilEngine
{
    /// <summary>One key of a curve. The slopes are in value per second.</summary>
    public struct Keyframe
    {
        public float time;
        public float value;
        public float inSlope;
        public float outSlope;

        public Keyframe(float time, float value, float inSlope, float outSlope)
        {
            this.time = time;
            this.value = value;
            this.inSlope = inSlope;
            this.outSlope = outSlope;
        }
    }
}

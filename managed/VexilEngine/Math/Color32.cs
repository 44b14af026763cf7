namespace VexilEngine
{
    /// <summary>A colour of one byte to a channel.</summary>
    public struct Color32
    {
        public byte r;
        public byte g;
        public byte b;
        public byte a;

        public Color32(byte r, byte g, byte b, byte a)
        {
            this.r = r;
            this.g = g;
            this.b = b;
            this.a = a;
        }

        /// <summary>Clamps each channel and rounds it down.</summary>
        public static implicit operator Color32(Color c) =>
            new Color32(ToByte(c.r), ToByte(c.g), ToByte(c.b), ToByte(c.a));

        private static byte ToByte(float channel) => channel > 0f ? (byte)(Mathf.Clamp01(channel) * 255.0) : (byte)0;
    }
}

namespace VexilEngine
{
    /// <summary>Hash codes of the value types.</summary>
    internal static class Hash
    {
        /// <summary>The raw bits, but alike for all that is equal: 0 and -0, and any two NaN.</summary>
        public static int Bits(float value) => value.GetHashCode();

        public static int Combine(int a, int b, int c, int d) => a ^ (b << 2) ^ (c >> 2) ^ (d >> 1);

        public static int Of(float a, float b, float c = 0f, float d = 0f) =>
            Combine(Bits(a), Bits(b), Bits(c), Bits(d));
    }
}

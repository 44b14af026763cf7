namespace VexilEngine
{
    /// <summary>Hash codes of the value types.</summary>
    internal static class Hash
    {
        /// <summary>The raw bits, but those of 0 for -0: the two are equal, and a dictionary must find either.</summary>
        public static unsafe int Bits(float value) => value == 0f ? 0 : *(int*)&value;

        public static int Combine(int a, int b, int c, int d) => a ^ (b << 2) ^ (c >> 2) ^ (d >> 1);

        public static int Of(float a, float b, float c = 0f, float d = 0f) =>
            Combine(Bits(a), Bits(b), Bits(c), Bits(d));
    }
}

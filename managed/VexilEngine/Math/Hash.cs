namespace VexilEngine
{
    /// <summary>Hash codes of the value types.</summary>
    internal static class Hash
    {
        /// <summary>The raw bits; the class library's own hash would make -0 and 0 alike.</summary>
        public static unsafe int Bits(float value) => *(int*)&value;

        public static int Combine(int a, int b, int c, int d) => a ^ (b << 2) ^ (c >> 2) ^ (d >> 1);

        public static int Of(float a, float b, float c = 0f, float d = 0f) =>
            Combine(Bits(a), Bits(b), Bits(c), Bits(d));
    }
}

using System;

namespace VexilEngine
{
    /// <summary>Functions of single-precision numbers.</summary>
    public static class Mathf
    {
        public const float Deg2Rad = 0.0174532924f;
        public const float Rad2Deg = 57.2957802f;

        public static float Acos(float f) => (float)Math.Acos(f);

        public static float Sqrt(float f) => (float)Math.Sqrt(f);

        public static float Abs(float f) => f < 0f ? -f : f;

        public static float Min(float a, float b) => a < b ? a : b;

        public static int Min(int a, int b) => a < b ? a : b;

        public static float Max(float a, float b) => a > b ? a : b;

        public static int Max(int a, int b) => a > b ? a : b;

        /// <summary>Halves go to the even neighbour.</summary>
        public static float Round(float f) => (float)Math.Round(f);

        public static float Clamp(float value, float min, float max)
        {
            if (value < min)
                return min;
            return value > max ? max : value;
        }

        public static float Clamp01(float value) => Clamp(value, 0f, 1f);

        /// <summary>From a to b as t goes from 0 to 1; t is clamped.</summary>
        public static float Lerp(float a, float b, float t) => a + (b - a) * Clamp01(t);
    }
}

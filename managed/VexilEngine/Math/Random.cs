using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The engine's random number generator.</summary>
    public static class Random
    {
        /// <summary>A point spread evenly over the ball of radius 1.</summary>
        public static extern Vector3 insideUnitSphere
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>Both ends can occur.</summary>
        [MethodImpl(InternalCall)]
        public static extern float Range(float min, float max);

        /// <summary><paramref name="max"/> never occurs, unless it equals <paramref name="min"/>.</summary>
        public static int Range(int min, int max) => RandomRangeInt(min, max);

        [MethodImpl(InternalCall)]
        private static extern int RandomRangeInt(int min, int max);
    }
}

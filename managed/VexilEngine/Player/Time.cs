using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The game's clock, in seconds.</summary>
    public static class Time
    {
        /// <summary>Game time at the start of this frame or fixed step.</summary>
        public static extern float time
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>Game time that the last frame or fixed step took.</summary>
        public static extern float deltaTime
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>How fast game time runs: 1 is real time and 0 stops it.</summary>
        public static extern float timeScale
        {
            [MethodImpl(InternalCall)] set;
        }

        public static extern int frameCount
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern float realtimeSinceStartup
        {
            [MethodImpl(InternalCall)] get;
        }
    }
}

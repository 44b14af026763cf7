using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Settings and facts of the device.</summary>
    public static class iPhoneSettings
    {
        public static extern ScreenOrientation screenOrientation
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>False keeps the screen lit while nobody touches it.</summary>
        public static extern bool screenCanDarken
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>The number of the hardware generation; 0 for an unknown model.</summary>
        public static extern int generation
        {
            [MethodImpl(InternalCall)] get;
        }
    }
}

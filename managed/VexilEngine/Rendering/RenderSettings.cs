using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The level's fog.</summary>
    public static class RenderSettings
    {
        public static Color fogColor
        {
            set => INTERNAL_set_fogColor(ref value);
        }

        public static extern float fogDensity
        {
            [MethodImpl(InternalCall)] set;
        }

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_set_fogColor(ref Color value);
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The size of the screen in pixels, as it is held now.</summary>
    public static class Screen
    {
        public static extern int width
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern int height
        {
            [MethodImpl(InternalCall)] get;
        }
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Immediate drawing.</summary>
    internal static class Graphics
    {
        [MethodImpl(InternalCall)]
        public static extern void DrawTexture(ref DrawTextureArguments arguments);

        /// <summary>Mirrors the engine's record.</summary>
        public struct DrawTextureArguments
        {
            public Rect screenRect;
            public Texture texture;
            public Rect sourceRect;
            public int leftBorder;
            public int rightBorder;
            public int topBorder;
            public int bottomBorder;
            public Color32 color;
            public Material material;
        }
    }
}

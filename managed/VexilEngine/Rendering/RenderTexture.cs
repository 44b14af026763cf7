using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A texture that cameras can draw into.</summary>
    public sealed class RenderTexture : Texture
    {
        private RenderTexture() { }

        public override int width => Internal_GetWidth(this);

        public override int height => Internal_GetHeight(this);

        [MethodImpl(InternalCall)]
        private static extern int Internal_GetWidth(RenderTexture self);

        [MethodImpl(InternalCall)]
        private static extern int Internal_GetHeight(RenderTexture self);
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A picture that the graphics device can sample.</summary>
    public class Texture : Object
    {
        internal Texture() { }

        public virtual int width => Internal_GetWidth(this);

        public virtual int height => Internal_GetHeight(this);

        [MethodImpl(InternalCall)]
        private static extern int Internal_GetWidth(Texture self);

        [MethodImpl(InternalCall)]
        private static extern int Internal_GetHeight(Texture self);
    }
}

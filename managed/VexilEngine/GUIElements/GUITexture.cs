using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A picture on the screen.</summary>
    public sealed class GUITexture : GUIElement
    {
        private GUITexture() { }

        public extern Texture texture
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>The tint; 0.5 in every channel shows the picture as it is.</summary>
        public Color color
        {
            get
            {
                INTERNAL_get_color(out Color result);
                return result;
            }
            set => INTERNAL_set_color(ref value);
        }

        /// <summary>The picture's rectangle in pixels, relative to the element's position. The object's scale adds to
        /// its size, in screens.</summary>
        public Rect pixelInset
        {
            get
            {
                INTERNAL_get_pixelInset(out Rect result);
                return result;
            }
            set => INTERNAL_set_pixelInset(ref value);
        }

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_color(out Color value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_color(ref Color value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_get_pixelInset(out Rect value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_pixelInset(ref Rect value);
    }
}

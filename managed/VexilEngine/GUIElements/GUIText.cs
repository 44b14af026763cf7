using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A text on the screen.</summary>
    public sealed class GUIText : GUIElement
    {
        private GUIText() { }

        public extern string text
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public Vector2 pixelOffset
        {
            get
            {
                Internal_GetPixelOffset(out Vector2 result);
                return result;
            }
            set => INTERNAL_CALL_Internal_SetPixelOffset(this, ref value);
        }

        [MethodImpl(InternalCall)]
        private extern void Internal_GetPixelOffset(out Vector2 value);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Internal_SetPixelOffset(GUIText self, ref Vector2 value);
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A picture or text placed on the screen; its transform's position is in viewport units.</summary>
    public class GUIElement : Behaviour
    {
        internal GUIElement() { }

        /// <summary>Whether the point, in pixels, lies on the element. A disabled element is hit too.</summary>
        public bool HitTest(Vector3 screenPosition) => INTERNAL_CALL_HitTest(this, ref screenPosition, null);

        [MethodImpl(InternalCall)]
        private static extern bool INTERNAL_CALL_HitTest(GUIElement self, ref Vector3 screenPosition, Camera camera);
    }
}

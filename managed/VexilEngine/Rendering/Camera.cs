using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A view of the scene.</summary>
    public sealed class Camera : Behaviour
    {
        private Camera() { }

        /// <summary>The first enabled camera with the tag "MainCamera", or null.</summary>
        public static extern Camera main
        {
            [MethodImpl(InternalCall)] get;
        }

        /// <summary>The vertical angle, in degrees.</summary>
        public extern float fieldOfView
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Pixels from the bottom left corner, with the distance ahead of the camera as z.</summary>
        public Vector3 WorldToScreenPoint(Vector3 position) => INTERNAL_CALL_WorldToScreenPoint(this, ref position);

        [MethodImpl(InternalCall)]
        private static extern Vector3 INTERNAL_CALL_WorldToScreenPoint(Camera self, ref Vector3 position);
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A sphere, in the local space of its game object.</summary>
    public sealed class SphereCollider : Collider
    {
        private SphereCollider() { }

        public Vector3 center
        {
            set => INTERNAL_set_center(ref value);
        }

        public extern float radius
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_center(ref Vector3 value);
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>A box, in the local space of its game object.</summary>
    public sealed class BoxCollider : Collider
    {
        private BoxCollider() { }

        public Vector3 center
        {
            set => INTERNAL_set_center(ref value);
        }

        public Vector3 size
        {
            set => INTERNAL_set_size(ref value);
        }

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_center(ref Vector3 value);

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_size(ref Vector3 value);
    }
}

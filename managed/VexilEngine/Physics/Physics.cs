using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Settings of the physics scene.</summary>
    public static class Physics
    {
        /// <summary>Switches collisions and triggers between two colliders off, or on again.</summary>
        [MethodImpl(InternalCall)]
        public static extern void IgnoreCollision(Collider a, Collider b, bool ignore = true);
    }
}

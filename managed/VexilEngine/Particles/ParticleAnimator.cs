using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Moves, grows and colours the particles of the emitter beside it.</summary>
    public sealed class ParticleAnimator : Component
    {
        private ParticleAnimator() { }

        public Vector3 worldRotationAxis
        {
            set => INTERNAL_set_worldRotationAxis(ref value);
        }

        public extern float sizeGrow
        {
            [MethodImpl(InternalCall)] set;
        }

        [MethodImpl(InternalCall)]
        private extern void INTERNAL_set_worldRotationAxis(ref Vector3 value);
    }
}

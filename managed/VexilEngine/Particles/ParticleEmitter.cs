using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Makes particles and owns the live ones.</summary>
    public class ParticleEmitter : Component
    {
        internal ParticleEmitter() { }

        /// <summary>Whether the emitter emits on its own.</summary>
        public extern bool emit
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern float minSize
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public extern float maxSize
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Particles per second.</summary>
        public extern float minEmission
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Particles per second.</summary>
        public extern float maxEmission
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>
        /// Reading gives a copy; setting replaces the live particles. A new emitter has none until its first picture. So let
        /// "autodestruct: true" of the ParticleAnimator end a puff of smoke, not a script that counts them.
        /// </summary>
        public extern Particle[] particles
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public void Emit(int count) => Emit2(count);

        public void ClearParticles() => INTERNAL_CALL_ClearParticles(this);

        [MethodImpl(InternalCall)]
        private extern void Emit2(int count);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_ClearParticles(ParticleEmitter self);
    }
}

using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Draws the particles of the emitter beside it.</summary>
    public sealed class ParticleRenderer : Renderer
    {
        private ParticleRenderer() { }

        /// <summary>How far speed stretches a particle.</summary>
        public extern float velocityScale
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }
    }
}

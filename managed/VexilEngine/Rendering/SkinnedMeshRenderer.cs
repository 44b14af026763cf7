using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Draws a mesh that bones deform.</summary>
    public sealed class SkinnedMeshRenderer : Renderer
    {
        private SkinnedMeshRenderer() { }

        public extern bool updateWhenOffscreen
        {
            [MethodImpl(InternalCall)] set;
        }
    }
}

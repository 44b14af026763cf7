using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Holds the mesh that a <see cref="MeshRenderer"/> draws.</summary>
    public sealed class MeshFilter : Component
    {
        private MeshFilter() { }

        /// <summary>The filter's own copy of its mesh, made when first read.</summary>
        public extern Mesh mesh
        {
            [MethodImpl(InternalCall)] get;
        }
    }
}

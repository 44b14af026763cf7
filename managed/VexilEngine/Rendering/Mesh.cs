using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>
    /// Vertices and triangles. The arrays that are assigned are copied. Scripts cannot set normals, so give a mesh that
    /// is built from nothing a material that needs no light, such as one of the shader "Built" in docs/shaders.md.
    /// </summary>
    public sealed class Mesh : Object
    {
        private Mesh() { }

        /// <summary>The bounds follow, so <see cref="RecalculateBounds"/> is not needed after it.</summary>
        public extern Vector3[] vertices
        {
            [MethodImpl(InternalCall)] set;
        }

        public extern Vector2[] uv
        {
            [MethodImpl(InternalCall)] set;
        }

        public extern Color[] colors
        {
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>
        /// Three vertex indices to a triangle, clockwise as seen from its front. From behind, most materials do not show
        /// it, and a mesh collider lets things through. Leaves the mesh with one sub-mesh.
        /// </summary>
        public extern int[] triangles
        {
            [MethodImpl(InternalCall)] set;
        }

        public extern int subMeshCount
        {
            [MethodImpl(InternalCall)] set;
        }

        [MethodImpl(InternalCall)]
        public extern void SetTriangles(int[] triangles, int submesh);

        public void Clear() => INTERNAL_CALL_Clear(this);

        public void RecalculateBounds() => INTERNAL_CALL_RecalculateBounds(this);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_Clear(Mesh self);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_RecalculateBounds(Mesh self);
    }
}

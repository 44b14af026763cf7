using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>Draws a ribbon through a list of points.</summary>
    public sealed class LineRenderer : Renderer
    {
        private LineRenderer() { }

        public void SetVertexCount(int count) => INTERNAL_CALL_SetVertexCount(this, count);

        public void SetPosition(int index, Vector3 position) => INTERNAL_CALL_SetPosition(this, index, ref position);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_SetVertexCount(LineRenderer self, int count);

        [MethodImpl(InternalCall)]
        private static extern void INTERNAL_CALL_SetPosition(LineRenderer self, int index, ref Vector3 position);
    }
}

namespace VexilEngine
{
    /// <summary>Draws the mesh of the <see cref="MeshFilter"/> beside it.</summary>
    public sealed class MeshRenderer : Renderer
    {
        private MeshRenderer() { }
    }
}

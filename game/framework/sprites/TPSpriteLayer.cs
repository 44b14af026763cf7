using System;

/// The triangles of all sprites that share one material. While it has sprites it is a sub-mesh of the manager's mesh.
internal sealed class TPSpriteLayer
{
    /// The corners of a quad's two triangles.
    static readonly int[] QuadIndices = { 0, 1, 2, 2, 1, 3 };

    /// The index of its material.
    public readonly int index;
    /// Those of a free slot are all 0, which draws nothing.
    public int[] triangles = new int[0];

    readonly TPBitSet bits = new TPBitSet();

    public TPSpriteLayer(int index)
    {
        this.index = index;
    }

    public int UsedCount() => bits.AllocatedCount();

    /// Adds the triangles of the quad that starts at a vertex, and answers their slot.
    public int Allocate(int firstVertex)
    {
        int slot = bits.Allocate();
        ResizeTriangles();
        for (int i = 0; i < QuadIndices.Length; i++)
            triangles[slot * QuadIndices.Length + i] = firstVertex + QuadIndices[i];
        return slot;
    }

    public void FreeSlot(int slot)
    {
        bits.Free(slot);
        Array.Clear(triangles, slot * QuadIndices.Length, QuadIndices.Length);
    }

    /// Drops the free slots at the end.
    public void Trim()
    {
        bits.Trim();
        ResizeTriangles();
    }

    void ResizeTriangles() => Array.Resize(ref triangles, bits.Capacity() * QuadIndices.Length);
}

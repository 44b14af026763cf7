using VexilEngine;

/// One picture of an atlas: a rectangle, in texture coordinates, of the texture of one of the manager's materials.
public sealed class TPSpriteCell
{
    /// The index of the material.
    public readonly int layer;
    public readonly float uMin;
    public readonly float vMin;
    /// The ratio of these two is also the shape of the quad that shows the cell.
    public readonly float width;
    public readonly float height;

    public TPSpriteCell(int layer, Rect rect)
    {
        this.layer = layer;
        uMin = rect.x;
        vMin = rect.y;
        width = rect.width;
        height = rect.height;
    }

    public float uMax => uMin + width;
    public float vMax => vMin + height;

    /// The size of the quad: its longer side is one unit.
    public Vector2 QuadSize =>
        new Vector2(width >= height ? 1 : width / height, width > height ? height / width : 1);
}

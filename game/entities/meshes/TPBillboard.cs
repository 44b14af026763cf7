using VexilEngine;

/// A beam or a trail: a strip that lies along its object's forward axis and rolls to face the camera.
public class TPBillboard : TPFacingQuad
{
    /// To each side of the axis.
    public float width = 1;
    public float length = 1;

    Vector3[] vertices = new Vector3[4];

    protected override TPColorKind ColorKind => TPColorKind.ColorKindAxialBillboard;

    protected override void Face(TPObjectLink link)
    {
        Target.BuildBeamQuad(link, ref vertices, width, length);
        mesh.vertices = vertices;
    }
}

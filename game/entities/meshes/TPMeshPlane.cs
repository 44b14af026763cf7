using VexilEngine;

/// A square that lies flat, such as a mark on the ground.
public class TPMeshPlane : TPQuad
{
    /// Its colour is its material's instead of its vertices'.
    public bool useMaterialColour;

    protected override TPColorKind ColorKind => TPColorKind.ColorKindMesh;

    protected override Vector3[] Corners => new[]
    {
        new Vector3(-0.5f, 0, -0.5f), new Vector3(-0.5f, 0, 0.5f),
        new Vector3(0.5f, 0, -0.5f), new Vector3(0.5f, 0, 0.5f),
    };

    protected override Color StartColour => useMaterialColour ? material.color : colour;

    public override void ApplyColor(Color color)
    {
        if (useMaterialColour)
            meshRenderer.material.color = color;
        else
            base.ApplyColor(color);
    }
}

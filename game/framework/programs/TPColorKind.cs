/// How colour reaches an object. Only renderers and meshes take a local rotation; the others orient themselves.
public enum TPColorKind
{
    /// Through the material of its renderer.
    ColorKindRenderer = 0,
    /// These three through `TPObjectSuper.ApplyColor`.
    ColorKindFacingBillboard = 1,
    ColorKindMesh = 2,
    ColorKindAxialBillboard = 4,
    /// Through its screen texture.
    ColorKindGuiTexture = 16,
}

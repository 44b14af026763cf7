/// A glow or a flash: a square that faces the camera and keeps its own spin.
public class TPBillboardB : TPFacingQuad
{
    protected override TPColorKind ColorKind => TPColorKind.ColorKindFacingBillboard;

    /// The camera decides where it looks.
    public override void SetLookMode(bool on) { }

    protected override void Face(TPObjectLink link) => Target.ApplyLinkRotation(link);
}

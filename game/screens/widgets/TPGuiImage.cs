using VexilEngine;

/// A screen picture that programs can recolour. It takes the size of its texture.
public class TPGuiImage : TPObjectSuper
{
    /// Leaves the rectangle as the level has it.
    public bool keepInset;
    /// Stands with its middle, not its lower left corner, on the object's position.
    public bool centred;

    /// A picture always faces the screen.
    public override void SetLookMode(bool on) { }

    protected virtual void Start()
    {
        Fit();
        OnInitialize();
    }

    protected void Fit()
    {
        SetUpTarget(TPColorKind.ColorKindGuiTexture);
        Target.current.color = guiTexture.color;

        Texture texture = guiTexture.texture;
        if (texture == null || keepInset)
            return;
        float share = centred ? -0.5f : 0;
        guiTexture.pixelInset = new Rect(texture.width * share, texture.height * share, texture.width, texture.height);
    }
}

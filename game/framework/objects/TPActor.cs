/// A game object that is ready for programs from the moment it wakes. Most of the game's objects are actors.
public class TPActor : TPObjectSuper
{
    /// Colour commands start from the colour of the renderer's material instead of transparent black.
    public bool captureRendererColor;

    protected virtual void Awake()
    {
        SetUpTarget(TPColorKind.ColorKindRenderer);
        if (captureRendererColor)
            Target.CaptureRendererColor();
        OnInitialize();
    }
}

/// Cells that a sprite shows one after another.
public sealed class TPSpriteAnimation
{
    /// During a null entry the frame before it stays.
    public TPSpriteCell[] frames;
    /// Seconds per frame at speed 1.
    public float frameTime;

    public int FrameCount => frames?.Length ?? 0;

    /// Null beyond the frames.
    public TPSpriteCell GetFrame(int index) => index >= 0 && index < FrameCount ? frames[index] : null;
}

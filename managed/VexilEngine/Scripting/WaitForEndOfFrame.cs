namespace VexilEngine
{
    /// <summary>Resumes when the frame has been drawn.</summary>
    public sealed class WaitForEndOfFrame : WaitInstructionBase
    {
    }
}

namespace VexilEngine
{
    /// <summary>What a coroutine yields to say when it resumes. Any other value means the next frame.</summary>
    public class WaitInstructionBase
    {
    }
}

namespace VexilEngine
{
    /// <summary>Resumes after a span of game time, and never in the same frame.</summary>
    public sealed class WaitForSeconds : WaitInstructionBase
    {
        internal readonly float m_Seconds;

        public WaitForSeconds(float seconds) => m_Seconds = seconds;
    }
}

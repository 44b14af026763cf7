namespace VexilEngine
{
    /// <summary>A source of light.</summary>
    public sealed class Light : Behaviour
    {
        private Light() { }
    }
}

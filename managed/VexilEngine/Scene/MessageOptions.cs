namespace VexilEngine
{
    /// <summary>Options of a message. A message that no script receives is always dropped silently.</summary>
    public enum MessageOptions
    {
        None = 0,
    }
}

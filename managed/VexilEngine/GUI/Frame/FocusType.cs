namespace VexilEngine
{
    /// <summary>Whether a control can take the keyboard focus; only Keyboard can.</summary>
    public enum FocusType
    {
        Native = 0,
        Keyboard = 1,
        Passive = 2,
    }
}

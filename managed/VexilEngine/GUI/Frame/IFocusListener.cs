namespace VexilEngine
{
    /// <summary>A control's state object that wants to hear when the keyboard focus comes and goes.</summary>
    public interface IFocusListener
    {
        void OnFocus();

        void OnLostFocus();
    }
}

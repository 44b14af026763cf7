namespace VexilEngine
{
    /// <summary>Where to find a control that a script has given a name.</summary>
    internal sealed class NamedControl
    {
        public int windowID;
        public int controlID;
        public int instanceID;

        /// <summary>Gives the control, its window and its script the keyboard focus.</summary>
        public void Apply()
        {
            GUIUtility.keyboardControl = controlID;
            GUI.FocusWindow(windowID);
            GUIUtility.SetKeyboardScriptInstanceID(instanceID);
        }
    }
}

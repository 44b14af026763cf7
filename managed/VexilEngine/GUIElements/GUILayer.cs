namespace VexilEngine
{
    /// <summary>Makes the camera beside it draw the GUI elements.</summary>
    public sealed class GUILayer : Behaviour
    {
        private GUILayer() { }
    }
}

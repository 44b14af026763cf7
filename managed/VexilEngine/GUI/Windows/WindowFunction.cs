namespace VexilEngine
{
    /// <summary>Runs the controls of a window, in the window's own coordinates.</summary>
    public delegate void WindowFunction(int id);
}

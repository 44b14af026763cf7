using System.Runtime.CompilerServices;
using VexilEngine;

/// The application under test. Touches are in pixels from the lower left, and scripts see them in the next frame.
public static class TestHost
{
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Press(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Move(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Release(int finger);

    /// Prefabs and inactive objects too.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern GameObject[] AllGameObjects();

    /// Saves the next frame as `name`.png if HALVANE_PICTURES names a folder.
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Photograph(string name);
}

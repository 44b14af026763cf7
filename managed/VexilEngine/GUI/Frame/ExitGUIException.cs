using System;

namespace VexilEngine
{
    /// <summary>Leaves the rest of an OnGUI call. The engine catches it and logs nothing.</summary>
    public sealed class ExitGUIException : Exception
    {
    }
}

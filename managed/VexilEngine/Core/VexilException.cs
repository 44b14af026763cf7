using System;

namespace VexilEngine
{
    /// <summary>Thrown when the engine refuses a call.</summary>
    public class VexilException : Exception
    {
        public VexilException(string message) : base(message) { }
    }
}

using System;

namespace VexilEngine
{
    /// <summary>Thrown when the preference store refuses a value.</summary>
    public sealed class PlayerPrefsException : Exception
    {
        public PlayerPrefsException(string message) : base(message) { }
    }
}

using System;

namespace VexilEngine
{
    /// <summary>Marks a script that also runs outside play mode.</summary>
    [AttributeUsage(AttributeTargets.Class)]
    public sealed class EditModeAttribute : Attribute
    {
    }
}

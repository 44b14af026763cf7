using System;

namespace VexilEngine
{
    /// <summary>Stores all fields that this very class declares, whatever their access.</summary>
    [AttributeUsage(AttributeTargets.Class, Inherited = false)]
    public sealed class SerializePrivateVariables : Attribute
    {
    }
}

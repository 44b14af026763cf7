using System;

namespace VexilEngine
{
    /// <summary>Keeps a stored field out of sight in editing tools.</summary>
    [AttributeUsage(AttributeTargets.Field)]
    public sealed class HideInInspector : Attribute
    {
    }
}

using System;

namespace VexilEngine
{
    /// <summary>Stores a field that is not public with the level.</summary>
    [AttributeUsage(AttributeTargets.Field)]
    public sealed class SerializeField : Attribute
    {
    }
}

using System;

namespace VexilEngine
{
    /// <summary>Lets other players call a method of a script.</summary>
    [AttributeUsage(AttributeTargets.Method)]
    public sealed class RPC : Attribute
    {
    }
}

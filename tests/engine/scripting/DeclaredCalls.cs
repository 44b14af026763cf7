using System;
using System.Collections.Generic;
using System.Reflection;
using VexilEngine;

public static class DeclaredCalls
{
    private const BindingFlags Everything = BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.Instance
        | BindingFlags.Static | BindingFlags.DeclaredOnly;

    /// <summary>The internal calls of the scripting API, sorted, with spaces between them.</summary>
    private static string List()
    {
        var names = new List<string>();
        foreach (Type type in typeof(GameObject).Assembly.GetTypes())
        {
            foreach (MemberInfo member in type.GetMembers(Everything))
            {
                if (member is MethodBase method
                    && method.MethodImplementationFlags == MethodImplAttributes.InternalCall)
                    names.Add($"{type.FullName}::{method.Name}");
            }
        }
        names.Sort(StringComparer.Ordinal);
        return string.Join(" ", names.ToArray());
    }
}

using System;
using System.Reflection;

namespace VexilEngine
{
    /// <summary>Run by the engine once, after the assemblies have loaded.</summary>
    internal static class ClassLibrarySetup
    {
        public static void Init()
        {
            VexilLogWriter.Init();
            AppDomain.CurrentDomain.AssemblyResolve += FindMovedTypes;
        }

        // BinaryFormatter writes that a Queue is in System.dll, and a TimeZoneInfo in System.Core.dll, as they once were.
        // We don't have these, but mscorlib has the types.
        private static Assembly FindMovedTypes(object sender, ResolveEventArgs request)
        {
            string name = new AssemblyName(request.Name).Name;
            return name == "System" || name == "System.Core" ? typeof(object).Assembly : null;
        }
    }
}

using System;
using System.Reflection;
using System.Threading;
using System.Threading.Tasks;

namespace VexilEngine
{
    /// <summary>Run by the engine once, after the assemblies have loaded.</summary>
    internal static class ClassLibrarySetup
    {
        static ClassLibrarySetup()
        {
            AppDomain.CurrentDomain.AssemblyResolve += FindMovedTypes;
            AppDomain.CurrentDomain.UnhandledException += (sender, failure) =>
                Debug.LogException((Exception)failure.ExceptionObject);
            // That nobody has awaited a task which failed shows when it is collected.
            TaskScheduler.UnobservedTaskException += (sender, failure) => Debug.LogException(failure.Exception);
        }

        public static void Init()
        {
            VexilLogWriter.Init();
            SynchronizationContext.SetSynchronizationContext(new AsyncContext());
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

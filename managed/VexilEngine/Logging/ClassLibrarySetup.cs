namespace VexilEngine
{
    /// <summary>Run by the engine once, after the assemblies have loaded.</summary>
    internal static class ClassLibrarySetup
    {
        public static void Init() => VexilLogWriter.Init();
    }
}

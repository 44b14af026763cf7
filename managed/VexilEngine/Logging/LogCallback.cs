namespace VexilEngine
{
    /// <summary>Receives every entry of the engine's log.</summary>
    public delegate void LogCallback(string condition, string stackTrace, LogType type);
}

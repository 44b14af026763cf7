namespace VexilEngine
{
    /// <summary>Receives every entry of the engine's log, once the call that made it is over.</summary>
    public delegate void LogCallback(string condition, string stackTrace, LogType type);
}

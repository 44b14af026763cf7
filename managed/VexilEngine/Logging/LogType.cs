namespace VexilEngine
{
    /// <summary>The kind of a log entry.</summary>
    public enum LogType
    {
        Error = 0,
        Assert = 1,
        Warning = 2,
        Log = 3,
        Exception = 4,
    }
}

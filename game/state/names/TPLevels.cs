/// The levels that scripts load by name.
public static class TPLevels
{
    public const string FrontEnd = "FrontEnd";
    /// Shows a picture for a moment and then loads the stage.
    public const string Waiting = "Waiting";
    public const string Stage = "Stage";
    public const string Tutorial = "Tutorial";
}

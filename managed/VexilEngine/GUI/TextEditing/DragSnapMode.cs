namespace VexilEngine
{
    /// <summary>The unit by which a drag selects after a double or triple click.</summary>
    public enum DragSnapMode : byte
    {
        Words = 0,
        Paragraphs = 1,
    }
}

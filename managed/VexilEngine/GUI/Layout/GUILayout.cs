namespace VexilEngine
{
    /// <summary>Options of the automatic layout.</summary>
    public static class GUILayout
    {
        public static GUILayoutOption Width(float width) => new GUILayoutOption(GUILayoutOption.Type.fixedWidth, width);

        public static GUILayoutOption Height(float height) =>
            new GUILayoutOption(GUILayoutOption.Type.fixedHeight, height);
    }
}

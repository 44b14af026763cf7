namespace VexilEngine
{
    /// <summary>Keyframed movement, stored as an asset.</summary>
    public sealed class AnimationClip : Object
    {
        private AnimationClip() { }
    }
}

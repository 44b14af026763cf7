namespace VexilEngine
{
    /// <summary>The shape with which a game object collides or triggers.</summary>
    public class Collider : Component
    {
        internal Collider() { }
    }
}

namespace VexilEngine
{
    /// <summary>An upright capsule that cannot be moved through other colliders. Move its transform in Update; by
    /// LateUpdate it has climbed the steps, slid along the walls and stopped at the floor on its way. To put it elsewhere
    /// at once, deactivate its game object for as long as that takes.</summary>
    public sealed class CharacterController : Collider
    {
        private CharacterController() { }
    }
}

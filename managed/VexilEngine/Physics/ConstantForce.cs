namespace VexilEngine
{
    /// <summary>Pushes a rigid body in every physics step.</summary>
    public sealed class ConstantForce : Behaviour
    {
        private ConstantForce() { }
    }
}

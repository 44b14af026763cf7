namespace VexilEngine
{
    /// <summary>Lets a rigid body turn about one axis.</summary>
    public sealed class HingeJoint : Component
    {
        private HingeJoint() { }
    }
}

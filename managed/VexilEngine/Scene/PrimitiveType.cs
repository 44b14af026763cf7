namespace VexilEngine
{
    /// <summary>The shapes that <see cref="GameObject.CreatePrimitive"/> makes.</summary>
    public enum PrimitiveType
    {
        Sphere = 0,
        Capsule = 1,
        Cylinder = 2,
        Cube = 3,
        Plane = 4,
    }
}

using VexilEngine;

/// A snapshot of what programs can change about an object. Position, scale and both rotations are local.
public struct TPObjectVar
{
    public Color color;
    /// Turned by the rotate commands.
    public Quaternion rotation;
    /// Turned by the look commands.
    public Quaternion lookRotation;
    public Vector3 position;
    public Vector3 scale;

    /// Leaves the colour alone.
    public void Reset()
    {
        rotation = lookRotation = Quaternion.identity;
        position = Vector3.zero;
        scale = Vector3.one;
    }

    public void SetRGB(Color value) => color = new Color(value.r, value.g, value.b, color.a);

    public void ReadTransform(Transform transform)
    {
        if (transform == null)
        {
            Reset();
            return;
        }
        rotation = lookRotation = transform.localRotation;
        position = transform.localPosition;
        scale = transform.localScale;
    }
}

using System;
using VexilEngine;

/// The frame along which a marker runs: where its lower left corner is at the screen's far edges and at its centre.
/// In pixels; the defaults suit a marker of 20 to 32 pixels on the 480 x 320 screen.
[Serializable]
public class TPScreenEdges
{
    /// Pixels along an edge for a unit of direction.
    const float SpreadX = 300;
    const float SpreadY = 200;

    public float right = 450;
    public float top = 290;
    public float centreX = 224;
    public float centreY = 144;

    /// The place that points to something lying at this offset, on the ground, from the middle of the view.
    public Vector2 PlaceFor(Vector3 offset)
    {
        Vector3 heading = offset.OnGround().normalized;
        if (Mathf.Abs(offset.x) >= Mathf.Abs(offset.z))
            return new Vector2(offset.x < 0 ? 0 : right, Mathf.Min(centreY + heading.z * SpreadY, top));
        return new Vector2(centreX + heading.x * SpreadX, offset.z < 0 ? 0 : top);
    }
}

using System;
using VexilEngine;

/// The frame along which a marker runs, between the rows of the head-up display: where its lower left corner is at each
/// edge and at the centre. In pixels; the defaults suit a marker of 20 pixels on the 480 x 320 screen.
[Serializable]
public class TPScreenEdges
{
    /// Pixels along an edge for a unit of direction.
    const float SpreadX = 300;
    const float SpreadY = 200;

    public float left = 4;
    public float right = 456;
    public float bottom = 38;
    public float top = 274;
    public float centreX = 224;
    public float centreY = 144;

    /// The place that points to something lying at this offset, on the ground, from the middle of the view.
    public Vector2 PlaceFor(Vector3 offset)
    {
        Vector3 heading = offset.OnGround().normalized;
        if (Mathf.Abs(offset.x) >= Mathf.Abs(offset.z))
            return new Vector2(offset.x < 0 ? left : right, Mathf.Clamp(centreY + heading.z * SpreadY, bottom, top));
        return new Vector2(Mathf.Clamp(centreX + heading.x * SpreadX, left, right), offset.z < 0 ? bottom : top);
    }

    /// Whether a place is at the left or right edge.
    public bool IsBeside(Vector2 place) => place.x <= left || place.x >= right;

    public bool Contains(Vector2 place) =>
        place.x >= left && place.x <= right && place.y >= bottom && place.y <= top;
}

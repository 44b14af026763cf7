using System;
using VexilEngine;

/// A finger that works one of the HUD's pads.
public sealed class Thumb
{
    const float Reach = 25;

    readonly int finger;
    /// Asked at each press, since every level has pads of its own.
    readonly Func<TPPad> findPad;
    Vector2 centre;
    bool down;

    public Thumb(int finger, Func<TPPad> findPad)
    {
        this.finger = finger;
        this.findPad = findPad;
    }

    /// The direction is one on the ground.
    public void Push(Vector3 direction)
    {
        if (!down)
            centre = GameTest.CentreOf(findPad().zone);
        Vector3 offset = direction.OnGround().normalized * Reach;
        if (down)
            AppTest.Move(finger, centre.x + offset.x, centre.y + offset.z);
        else
            AppTest.Press(finger, centre.x + offset.x, centre.y + offset.z);
        down = true;
    }

    public void Lift()
    {
        if (down)
            AppTest.Release(finger);
        down = false;
    }
}

using System;
using VexilEngine;

/// A thumb stick on the screen. Any finger inside its zone takes it, and keeps it until it is lifted.
[Serializable]
public class TPPad
{
    const int NoFinger = -1;
    // In pixels: the knob follows the finger this far from the centre, and beyond that stands at the rim.
    const float FreeRadius = 35;
    const float RimRadius = 30;

    public GUITexture knob;
    /// Lights up while the pad is held, if the guides are on.
    public GUITexture zone;

    int finger = NoFinger;
    Rect home;

    public bool IsHeld => finger != NoFinger;

    public bool IsHeldBy(Touch touch) => finger == touch.fingerId;

    /// A unit vector on the ground, with the top of the screen as +z.
    public Vector3 Direction { get; private set; }

    public void Measure(Vector3 firstDirection)
    {
        home = knob.pixelInset;
        Direction = firstDirection;
    }

    public void Handle(Touch touch)
    {
        if (zone.HitTest(touch.position))
        {
            finger = touch.fingerId;
            zone.enabled = TPGameState.showPadZones;
        }
        if (finger != touch.fingerId)
            return;

        Follow(touch.position);
        if (touch.IsLifted())
            Release();
    }

    public void Release()
    {
        finger = NoFinger;
        zone.enabled = false;
        knob.pixelInset = home;
    }

    void Follow(Vector2 point)
    {
        var offset = new Vector3(point.x - home.x - home.width / 2, 0, point.y - home.y - home.height / 2);
        if (!TPTweenMath.IsZero(offset))
            Direction = offset.normalized;
        if (offset.magnitude >= FreeRadius)
            offset = Direction * RimRadius;
        knob.MoveTo(home.x + offset.x, home.y + offset.z);
    }
}

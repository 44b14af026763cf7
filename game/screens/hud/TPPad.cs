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

    /// A unit vector on the ground, with the top of the screen as +z.
    public Vector3 Direction { get; private set; }

    public void Measure(Vector3 firstDirection)
    {
        home = knob.pixelInset;
        Direction = firstDirection;
    }

    public bool Capture(Touch touch)
    {
        if (finger == touch.fingerId || !zone.HitTest(touch.position))
            return false;
        finger = touch.fingerId;
        zone.enabled = TPGameState.showPadZones;
        return Track(touch);
    }

    public bool Track(Touch touch)
    {
        if (finger != touch.fingerId)
            return false;

        var offset = new Vector3(touch.position.x - home.x - home.width / 2, 0,
            touch.position.y - home.y - home.height / 2);
        if (!TPTweenMath.IsZero(offset))
            Direction = offset.normalized;
        if (offset.magnitude >= FreeRadius)
            offset = Direction * RimRadius;
        knob.MoveTo(home.x + offset.x, home.y + offset.z);

        if (touch.IsLifted())
            Release();
        return true;
    }

    public void Release()
    {
        finger = NoFinger;
        zone.enabled = false;
        knob.pixelInset = home;
    }
}

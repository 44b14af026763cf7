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
    /// Of what one aims at, in units.
    const float BodyHeight = 8;

    public GUITexture knob;
    /// Lights up while the pad is held, if the guides are on.
    public GUITexture zone;
    /// A copy of the screen beside it, in which a finger stands for the mouse's cursor. The pad then points to what is
    /// under that, from wherever the player is. May be left empty.
    public GUITexture cursorArea;

    int finger = NoFinger;
    Rect home;

    public bool IsHeld => finger != NoFinger;

    public bool IsAimedBy(Touch touch) => cursorArea != null && cursorArea.HitTest(touch.position);

    /// A unit vector on the ground, with the top of the screen as +z.
    public Vector3 Direction { get; private set; }

    public void Measure(Vector3 firstDirection)
    {
        home = knob.pixelInset;
        Direction = firstDirection;
    }

    public void Handle(Touch touch)
    {
        bool isCursor = IsAimedBy(touch);
        if (isCursor || zone.HitTest(touch.position))
        {
            finger = touch.fingerId;
            zone.enabled = TPGameState.showPadZones;
        }
        if (finger != touch.fingerId)
            return;

        if (isCursor)
            PointAt(new Vector2(touch.position.x - cursorArea.pixelInset.x, touch.position.y - cursorArea.pixelInset.y));
        else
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

    void PointAt(Vector2 cursor)
    {
        Vector3 way = (TPCameraZoom.PointUnder(cursor, BodyHeight) - TPStageDirector.target.position).OnGround();
        if (!TPTweenMath.IsZero(way))
            Direction = way.normalized;
        knob.MoveTo(home.x + Direction.x * RimRadius, home.y + Direction.z * RimRadius);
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

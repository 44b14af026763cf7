using VexilEngine;

/// A finger that works one of the HUD's pads.
public sealed class Thumb
{
    const float Reach = 25;

    readonly int finger;
    readonly TPPad pad;
    bool down;

    public Thumb(int finger, TPPad pad)
    {
        this.finger = finger;
        this.pad = pad;
    }

    /// The direction is one on the ground.
    public void Push(Vector3 direction)
    {
        Vector2 centre = GameTest.CentreOf(pad.zone);
        Vector3 offset = direction.OnGround().normalized * Reach;
        if (down)
            TestHost.Move(finger, centre.x + offset.x, centre.y + offset.z);
        else
            TestHost.Press(finger, centre.x + offset.x, centre.y + offset.z);
        down = true;
    }

    public void Lift()
    {
        if (down)
            TestHost.Release(finger);
        down = false;
    }
}

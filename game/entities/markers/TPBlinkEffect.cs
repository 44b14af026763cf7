using VexilEngine;

/// Points to an object while it is out of view, and spins it while it is in view.
public class TPBlinkEffect : TPViewMarker
{
    /// In degrees per second.
    const float SpinSpeed = 65;

    void Update()
    {
        if (onScreen)
            tracked.Rotate(Vector3.up, SpinSpeed * Time.deltaTime);
    }
}

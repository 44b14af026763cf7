using VexilEngine;

/// A pair of sparks that fly off in a widening corkscrew.
public class TPBobbing : MonoBehaviour
{
    /// In units and in degrees per second.
    const float Speed = 180;
    const float RollSpeed = 1500;
    const float StartGap = 0.1f;
    const float GapPerFrame = 0.01f;

    public Transform sideA;
    public Transform sideB;

    float gap = StartGap;

    void Update()
    {
        transform.Advance(Speed);
        transform.Rotate(Vector3.forward, RollSpeed * Time.deltaTime);
        gap += GapPerFrame;
        sideA.localPosition = Vector3.right * gap;
        sideB.localPosition = Vector3.left * gap;
    }
}

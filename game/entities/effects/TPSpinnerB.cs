using VexilEngine;

/// Turns its object about its own up axis for ever.
public class TPSpinnerB : MonoBehaviour
{
    /// In tens of degrees per second.
    public int speed = 3;

    void Update() => transform.Rotate(Vector3.up, 10 * speed * Time.deltaTime);
}

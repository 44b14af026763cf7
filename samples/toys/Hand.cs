using VexilEngine;

// On the camera. Lets the mouse drag toys about, and throw them.
public class Hand : MonoBehaviour
{
    public LayerMask toys;                      // What it can take.

    private const float range = 50;             // Metres.
    private const float strength = 8;           // A toy that is a metre behind the cursor follows at 8 m/s.
    private const float maxSpeed = 25;          // Metres a second.

    private Rigidbody held;
    private float depth;                        // From the eye to where the hand holds it. It stays the same.
    private Vector3 grip;                       // From there to the toy's middle.
    private Vector3 goal;                       // For its middle.

    private void Update()
    {
        foreach (Touch touch in Input.touches)
        {
            // From the eye to the cursor: the picture is as far away as it is high.
            Vector3 way = transform.TransformDirection(
                touch.position.x - Screen.width / 2, touch.position.y - Screen.height / 2, Screen.height);
            if (touch.phase == TouchPhase.Began)
                Take(way);
            else if (touch.phase >= TouchPhase.Ended)
                held = null;
            goal = transform.position + depth / way.z * way + grip;
        }
    }

    private void Take(Vector3 way)
    {
        Vector3 eye = transform.position, place;
        Collider toy = Rays.Cast(ref eye, ref way, range, toys.value, out place);
        if (!toy)
            return;
        held = toy.gameObject.rigidbody;
        depth = place.z - eye.z;
        grip = held.transform.position - place;
    }

    private void FixedUpdate()
    {
        if (!held)
            return;
        Vector3 way = goal - held.transform.position;
        Vector3 velocity = Mathf.Min(strength * way.magnitude, maxSpeed) * way.normalized;
        Bodies.SetVelocity(held, ref velocity);
    }
}

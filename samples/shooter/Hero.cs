using VexilEngine;

// Walks by W, A, S and D. While the mouse is held, he shoots at the cursor and turns towards it.
public class Hero : MonoBehaviour
{
    public const int fullHealth = 5;

    public GameObject shot;
    public Transform eye;
    public AudioClip zap, ouch;
    public int health = fullHealth;

    private const float walkSpeed = 5;          // Metres a second.
    private const float turnSpeed = 400;        // Degrees a second, with the cursor a picture's height from the middle.
    private const float pause = 0.2f;           // Seconds from shot to shot.
    private static readonly Vector2 keys = new Vector2(0, -100);    // They lie about this point: see keymap.txt.

    private float tilt;
    private float nextShot;

    private void Update()
    {
        Vector2 walk = Vector2.zero;
        foreach (Touch touch in Input.touches)
        {
            if (touch.position.y < 0)
                walk += touch.position - keys;
            else
                Aim(touch.position);
        }
        transform.Translate(walkSpeed * Time.deltaTime * new Vector3(walk.x, 0, walk.y).normalized);
    }

    private void Aim(Vector2 cursor)
    {
        // Measured in heights of the picture, from its middle. The eye is one of them away from it.
        var way = new Vector3((cursor.x - Screen.width / 2) / Screen.height, cursor.y / Screen.height - 0.5f, 1);
        transform.Rotate(0, turnSpeed * way.x * Mathf.Abs(way.x) * Time.deltaTime, 0);     // Gently near the middle.
        tilt = Mathf.Clamp(tilt - turnSpeed * way.y * Mathf.Abs(way.y) * Time.deltaTime, -60, 60);
        eye.localEulerAngles = new Vector3(tilt, 0, 0);
        if (Time.time >= nextShot)
            Shoot(eye.TransformDirection(way));
    }

    private void Shoot(Vector3 way)
    {
        nextShot = Time.time + pause;
        Destroy(Instantiate(shot, eye.position + way.normalized, Quaternion.LookRotation(way)), 2);
        audio.PlayOneShot(zap);
    }

    private void OnTriggerEnter(Collider other)
    {
        if (other.tag != "Ghost" || health == 0)
            return;
        Destroy(other.gameObject);
        audio.PlayOneShot(ouch);
        health--;
        if (health > 0)
            return;
        enabled = false;
        Time.timeScale = 0;
    }
}

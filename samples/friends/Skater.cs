using VexilEngine;

// Glides by W, A, S and D, with the camera behind him. The friends' skaters are moved by their own players.
public class Skater : MonoBehaviour
{
    private const float push = 9;               // Metres a second, gained in each second.
    private const float drag = 0.9f;            // The share of his speed that he loses in each second.
    private const float shore = 15;             // Metres from the middle of the lake.
    private static readonly Vector2 keys = new Vector2(0, -100);    // See keymap.txt.
    private static readonly Vector3 view = new Vector3(0, 4, -7);   // From him to the camera.

    private Vector3 speed;

    private void Awake()
    {
        DontDestroyOnLoad(gameObject);          // He comes along to each level.
    }

    private void Start()
    {
        enabled = Shared.IsMine(GetComponent<NetworkView>());
    }

    private void Update()
    {
        foreach (Touch touch in Input.touches)
            if (touch.position.y < 0)
                speed += push * Time.deltaTime * new Vector3(touch.position.x - keys.x, 0, touch.position.y - keys.y);
        speed -= drag * Time.deltaTime * speed;
        if (speed.magnitude > 0.1f)
            transform.forward = speed;

        Vector3 place = transform.position + Time.deltaTime * speed;
        if (place.magnitude > shore)
        {
            place = shore * place.normalized;
            speed *= -0.5f;
        }
        transform.position = place;
    }

    private void LateUpdate()
    {
        Transform eye = Camera.main.transform;
        eye.position = Vector3.Lerp(eye.position, transform.position + view, 4 * Time.deltaTime);
    }

    private void OnDisconnectedFromServer(int why)
    {
        Destroy(gameObject);
    }
}

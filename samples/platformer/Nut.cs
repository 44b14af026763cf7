using VexilEngine;

public class Nut : MonoBehaviour
{
    private const float speed = 12;             // Metres a second.

    private void Update()
    {
        transform.Translate(speed * Time.deltaTime, 0, 0);
        if (Garden.IsGround(transform.position))
            Destroy(gameObject);
    }

    private void OnTriggerEnter(Collider other)
    {
        Beetle beetle = other.GetComponent<Beetle>();
        if (!beetle)
            return;
        beetle.Burst();
        Destroy(gameObject);
    }
}

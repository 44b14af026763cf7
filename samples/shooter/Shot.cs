using VexilEngine;

public class Shot : MonoBehaviour
{
    public GameObject sparks;

    private const float speed = 30;             // Metres a second.

    private void FixedUpdate()
    {
        gameObject.rigidbody.MovePosition(transform.position + speed * Time.deltaTime * transform.forward);
    }

    private void OnTriggerEnter(Collider other)
    {
        other.gameObject.SendMessage("Hit");    // Walls have no such method, and stay as they are.
        Instantiate(sparks, transform.position, transform.rotation);
        Destroy(gameObject);
    }
}

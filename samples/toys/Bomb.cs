using VexilEngine;

// Goes off when something hits it hard.
public class Bomb : MonoBehaviour
{
    public GameObject burst;

    private const float hard = 5;               // Metres a second.
    private const float reach = 5;              // Metres.
    private const float strength = 15;          // Metres a second, for what is right beside it.

    private void OnCollisionEnter(Collision hit)
    {
        if (hit.relativeVelocity.magnitude < hard || !gameObject.active)
            return;
        gameObject.active = false;              // So that it does not push itself.
        foreach (Rigidbody body in transform.root.gameObject.GetComponentsInChildren<Rigidbody>())
        {
            Vector3 way = body.transform.position - transform.position;
            Bodies.Push(body, strength * Mathf.Clamp01(1 - way.magnitude / reach) * way.normalized);
        }
        Instantiate(burst, transform.position, Quaternion.identity);
        Destroy(gameObject);
    }
}

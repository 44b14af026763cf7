using VexilEngine;

// Lets a model follow its body evenly. That of a friend comes over the network from place to place, 15 times a second.
public class Glide : MonoBehaviour
{
    private const float delay = 0.15f;          // Seconds. Less follows sooner, more forgives a worse link.

    private Transform body;
    private Vector3 place, goal;
    private Quaternion turn;
    private float left;                         // Seconds until it is there.

    private void Start()
    {
        body = transform.parent;
        enabled = !Shared.IsMine(body.GetComponent<NetworkView>());
        place = goal = body.position;
        turn = body.rotation;
    }

    private void LateUpdate()
    {
        if (Vector3.Distance(goal, body.position) > 0)
        {
            goal = body.position;
            left = delay;
        }
        float share = Time.deltaTime / Mathf.Max(left, Time.deltaTime);
        left -= Time.deltaTime;
        transform.position = place = Vector3.Lerp(place, goal, share);
        transform.rotation = turn = Quaternion.Slerp(turn, body.rotation, share);
    }
}

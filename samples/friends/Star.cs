using VexilEngine;

// Belongs to whoever touches it first, and then is elsewhere.
public class Star : MonoBehaviour
{
    private const float range = 11;             // Metres from the middle of the lake.

    private void OnTriggerEnter(Collider other)
    {
        // Who is first? On each screen, that may look different. So the host's decides.
        if (!Shared.IsHost())
            return;
        other.GetComponent<Badge>().Win();
        Shared.Call(GetComponent<NetworkView>(), "Ring", "", To.All);
        transform.position = new Vector3(Random.Range(-range, range), 0, Random.Range(-range, range));
    }

    [RPC]
    private void Ring(string nothing)
    {
        audio.Play();
    }
}

using VexilEngine;

// Knocks as loudly as it is hit.
public class Toy : MonoBehaviour
{
    public AudioClip knock;

    private const float loud = 12;              // Metres a second.

    private void OnCollisionEnter(Collision hit)
    {
        float speed = hit.relativeVelocity.magnitude;
        if (speed > 1)
            audio.PlayOneShot(knock, Mathf.Min(speed / loud, 1));
    }
}

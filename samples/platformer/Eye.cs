using VexilEngine;

// Follows the mouse as far as the map reaches. The hills are far away, so they go along for the most part.
public class Eye : MonoBehaviour
{
    public Transform mouse, hills;

    private const float reach = 7.5f;           // To each side.

    private void LateUpdate()
    {
        float x = Mathf.Clamp(mouse.position.x, reach - 0.5f, Garden.Width - 0.5f - reach);
        transform.position = new Vector3(x, transform.position.y, transform.position.z);
        hills.position = new Vector3(0.7f * x, 3.5f, 0);
    }
}

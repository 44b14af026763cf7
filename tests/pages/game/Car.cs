using VexilEngine;

public class Car : MonoBehaviour
{
    private void FixedUpdate()
    {
        foreach (Touch touch in Input.touches)
        {
            Vector2 keys = touch.position - new Vector2(0, -100);
            if (keys.magnitude > 1) continue;                   // No key that steers.
            transform.Rotate(0, 90 * keys.x * Time.deltaTime, 0);
            transform.position += 10 * keys.y * Time.deltaTime * transform.forward;
        }
    }
}

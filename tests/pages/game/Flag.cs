using VexilEngine;

// Stands where one clicks on the ground.
public class Flag : MonoBehaviour
{
    private void Update()
    {
        foreach (Touch touch in Input.touches)
        {
            if (touch.phase != TouchPhase.Began || touch.position.y < 0 || GUIUtility.mouseUsed) continue;
            // With a `field of view` of 53.13, one sees the picture from as far as it is high.
            Transform eye = Camera.main.transform;
            Vector3 way = eye.TransformDirection(
                touch.position.x - Screen.width / 2, touch.position.y - Screen.height / 2, Screen.height);
            if (way.y < 0) transform.position = eye.position - eye.position.y / way.y * way;
        }
    }
}

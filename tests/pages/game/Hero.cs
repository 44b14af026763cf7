using VexilEngine;

public class Hero : MonoBehaviour
{
    private int coins;
    private float fall;                 // In metres a second.
    private bool stands;

    private void Update()
    {
        fall = stands ? 3 : fall + 25 * Time.deltaTime;         // By 3, he also stays on stairs that lead down.
        Vector2 walk = Vector2.zero;
        foreach (Touch touch in Input.touches)                  // Each key is a finger, below the screen.
        {
            if (touch.position.y >= 0) continue;                // The mouse.
            if (touch.position.x < 50) walk += touch.position - new Vector2(0, -100);
            else if (stands) fall = -10;
        }
        stands = false;
        transform.position += new Vector3(5 * walk.x, -fall, 5 * walk.y) * Time.deltaTime;
        if (walk.magnitude > 0) transform.forward = new Vector3(walk.x, 0, walk.y);
        if (transform.position.y < -9) Application.LoadLevel(Application.loadedLevelName);      // He has fallen off.
    }

    private void OnControllerColliderHit(ControllerColliderHit hit)
    {
        if (hit.normal.y > 0.7f) stands = true;
    }

    private void OnTriggerEnter(Collider other)
    {
        if (other.tag != "Coin") return;
        coins++;
        Destroy(other.gameObject);
    }

    private void OnGUI()
    {
        GUI.Box(new Rect(10, 10, 100, 20), "Coins: " + coins);
        if (coins == 5 && GUI.Button(new Rect(180, 140, 120, 40), "You win! Again?"))
            Application.LoadLevel(Application.loadedLevelName);
    }
}

using VexilEngine;

// Floats to the hero, also through walls.
public class Ghost : MonoBehaviour
{
    public GameObject burst;
    public int health = 2;
    public float speed = 2.5f;                  // Metres a second.

    private Transform hero;
    private float phase;

    private void Start()
    {
        hero = GameObject.Find("Hero").transform;
        phase = Random.Range(0f, 6f);           // So that they do not sway in step.
    }

    private void Update()
    {
        transform.LookAt(hero);
        float sway = (float)System.Math.Sin(2 * Time.time + phase);
        transform.Translate(Time.deltaTime * new Vector3(sway, 0, speed));
    }

    // A shot has met it.
    private void Hit()
    {
        health--;
        transform.Translate(0, 0, -0.5f);
        if (health > 0)
            return;
        Game.chased++;
        Instantiate(burst, transform.position + Vector3.up, Quaternion.identity);
        Destroy(gameObject);
    }
}

using VexilEngine;

// Walks to and fro on its piece of ground. A hedgehog does so, too, but it is spiky.
public class Beetle : Figure
{
    public Texture2D[] walk;
    public bool isSpiky;
    public GameObject sparks;

    private const float pace = 1.5f;            // Metres a second.
    private float way = -1;

    private void Update()
    {
        Vector3 ahead = transform.position + new Vector3(0.5f * way, 0, 0);
        if (Garden.IsGround(ahead) || !Garden.IsGround(ahead + Vector3.down))
            way = -way;
        transform.position += new Vector3(pace * way * Time.deltaTime, 0, 0);
        LookTo(way);
        Show(walk);
    }

    public void Burst()
    {
        Instantiate(sparks, transform.position, Quaternion.identity);
        Destroy(gameObject);
    }
}

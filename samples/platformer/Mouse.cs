using System.Collections;
using VexilEngine;

// Runs by A and D, jumps by Space, climbs ladders by W and S, and throws a nut to where one clicks.
public class Mouse : Figure
{
    public Texture2D stand, leap;
    public Texture2D[] run;
    public GameObject nut;
    public AudioClip hop, ring, pop, ouch, home;

    private const float runPace = 6, climbPace = 4, jumpSpeed = 14, bounceSpeed = 10;     // Metres a second.
    private const float gravity = 30;
    private const float grace = 0.1f;           // So many seconds too late, one can still jump off an edge.
    private static readonly Vector2 keys = new Vector2(0, -100);            // See keymap.txt.
    private static readonly Vector2 spaceKey = new Vector2(100, -100);
    private static readonly Vector3 feet = new Vector3(0, -0.6f, 0);

    private float rise;                         // Metres a second.
    private float groundTime;                   // When he last stood on something.
    private int coins, allCoins;
    private bool isOver;

    private void Start()
    {
        allCoins = GameObject.FindGameObjectsWithTag("Coin").Length;
    }

    private void Update()
    {
        if (isOver)
            return;
        Vector2 walk = Vector2.zero;
        bool jumps = false;
        foreach (Touch touch in Input.touches)
        {
            bool isNew = touch.phase == TouchPhase.Began;
            if (touch.position == spaceKey)
                jumps = isNew;
            else if (touch.position.y < 0)
                walk += touch.position - keys;
            else if (isNew)
                Throw(touch.position);
        }

        bool climbs = rise <= climbPace && Garden.At(transform.position + feet) == 'H';
        rise = climbs ? climbPace * walk.y : rise - gravity * Time.deltaTime;
        if (climbs)
            groundTime = Time.time;
        bool stands = Time.time < groundTime + grace;
        if (jumps && stands)
        {
            rise = jumpSpeed;
            groundTime = -1;
            audio.PlayOneShot(hop);
        }
        float x = transform.position.x;
        float side = climbs && walk.x == 0 ? Mathf.Round(x) - x : walk.x;       // To the middle of the ladder.
        transform.position += new Vector3(runPace * side, rise, 0) * Time.deltaTime;

        LookTo(walk.x);
        if (!stands)
            Show(leap);
        else if (walk.x != 0 || climbs && walk.y != 0)
            Show(run);
        else
            Show(stand);
        if (transform.position.y < -2)
            StartCoroutine(Leave(ouch, Application.loadedLevel));
    }

    private void OnControllerColliderHit(ControllerColliderHit hit)
    {
        if (hit.normal.y > 0.7f)
        {
            rise = -3;                          // So that he stays on the ground.
            groundTime = Time.time;
        }
        else if (hit.normal.y < -0.7f)          // A ceiling.
            rise = 0;
    }

    private void Throw(Vector2 point)
    {
        Vector2 way = point - (Vector2)Camera.main.WorldToScreenPoint(transform.position);
        var turn = Quaternion.LookRotation(Vector3.forward, new Vector3(-way.y, way.x, 0));
        Destroy(Instantiate(nut, transform.position, turn), 2);
        LookTo(way.x);
    }

    private void OnTriggerEnter(Collider other)
    {
        if (isOver)
            return;
        Beetle beetle = other.GetComponent<Beetle>();
        if (other.tag == "Coin")
        {
            coins++;
            audio.PlayOneShot(ring);
            Destroy(other.gameObject);
        }
        else if (other.tag == "Door")
            StartCoroutine(Leave(home, (Application.loadedLevel + 1) % Application.levelCount));
        else if (beetle && !beetle.isSpiky && transform.position.y > beetle.transform.position.y + 0.5f)
        {
            beetle.Burst();
            rise = bounceSpeed;
            audio.PlayOneShot(pop);
        }
        else if (beetle)
            StartCoroutine(Leave(ouch, Application.loadedLevel));
    }

    private IEnumerator Leave(AudioClip sound, int nextLevel)
    {
        isOver = true;
        audio.PlayOneShot(sound);
        yield return new WaitForSeconds(1);
        Application.LoadLevel(nextLevel);
    }

    private void OnGUI()
    {
        GUI.Box(new Rect(180, 5, 120, 24), $"Coins {coins} of {allCoins}");
    }
}

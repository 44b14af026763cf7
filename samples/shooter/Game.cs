using System.Collections;
using VexilEngine;

// Sends the ghosts, wave after wave, and shows how it goes.
public class Game : MonoBehaviour
{
    public static int chased;                   // Ghosts.

    public Hero hero;
    public GameObject ghost, giant;
    public Texture heart, radar, dot;
    public AudioClip bell;
    public GUIStyle big;

    private const float border = 18;            // Metres from the middle. There, behind the walls, they begin.
    private string news = "";

    private IEnumerator Start()
    {
        Time.timeScale = 1;                     // It stands still since the last game.
        chased = 0;
        for (int wave = 1; ; wave++)
        {
            audio.PlayOneShot(bell);
            news = "Wave " + wave;
            yield return new WaitForSeconds(3);
            news = "";
            for (int i = 1; i <= 3 * wave; i++)
            {
                Quaternion turn = Quaternion.Euler(0, Random.Range(0, 360), 0);
                Instantiate(i % 5 == 0 ? giant : ghost, border * (turn * Vector3.forward), turn);
                yield return new WaitForSeconds(6f / (wave + 3));
            }
            while (hero.health == 0 || GameObject.FindWithTag("Ghost"))
                yield return null;
            hero.health = Mathf.Min(hero.health + 1, Hero.fullHealth);
        }
    }

    private void OnGUI()
    {
        for (int i = 0; i < hero.health; i++)
            GUI.DrawTexture(new Rect(10 + 22 * i, 10, 20, 18), heart);
        GUI.Box(new Rect(390, 8, 80, 22), "Ghosts " + chased);
        DrawRadar(new Vector2(45, 275));
        GUI.Label(new Rect(0, 60, 480, 40), hero.health > 0 ? news : "They got you!", big);
        if (hero.health == 0 && GUI.Button(new Rect(190, 110, 100, 30), "Again"))
            Application.LoadLevel(Application.loadedLevelName);
    }

    // The hero is in its middle, and what is ahead of him above that.
    private void DrawRadar(Vector2 middle)
    {
        const float scale = 1.5f;               // Pixels to a metre.
        GUI.DrawTexture(new Rect(middle.x - 35, middle.y - 35, 70, 70), radar);
        foreach (GameObject foe in GameObject.FindGameObjectsWithTag("Ghost"))
        {
            Vector3 place = scale * hero.transform.InverseTransformPoint(foe.transform.position);
            GUI.DrawTexture(new Rect(middle.x + place.x - 3, middle.y - place.z - 3, 6, 6), dot);
        }
    }
}

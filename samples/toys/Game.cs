using VexilEngine;

// Counts the skittles that lie, and the seconds until all do.
public class Game : MonoBehaviour
{
    public GUIStyle big;

    private int count, down;
    private float seconds;

    private void Update()
    {
        GameObject[] skittles = GameObject.FindGameObjectsWithTag("Skittle");
        count = skittles.Length;
        down = 0;
        foreach (GameObject skittle in skittles)
        {
            if (skittle.transform.up.y < 0.7f)
                down++;
        }
        if (down < count)
            seconds += Time.deltaTime;
    }

    private void OnGUI()
    {
        string text = down < count ? $"{down} of {count} down   {seconds:F0} s" : $"All down in {seconds:F1} s!";
        GUI.Label(new Rect(0, 8, 480, 30), text, big);
        if (GUI.Button(new Rect(410, 10, 60, 24), "Again"))
            Application.LoadLevel(Application.loadedLevelName);
    }
}

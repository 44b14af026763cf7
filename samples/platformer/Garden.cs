using VexilEngine;

// Lays out the map, which is drawn in letters, and tells what is where.
public class Garden : MonoBehaviour
{
    public string map;
    public string letters;
    public GameObject[] things;                 // What the letters stand for, in the same order.

    private static string[] rows;               // From the top to the bottom.

    public static int Width => rows[0].Length;

    // The letter at a place. Beyond the map, that is a dot.
    public static char At(Vector3 place)
    {
        int x = (int)Mathf.Round(place.x);
        int row = rows.Length - 1 - (int)Mathf.Round(place.y);
        return row >= 0 && row < rows.Length && x >= 0 && x < Width ? rows[row][x] : '.';
    }

    public static bool IsGround(Vector3 place) => At(place) == '=' || At(place) == '#';

    private void Awake()
    {
        rows = map.Trim().Split('\n');
        for (int y = 0; y < rows.Length; y++)
            for (int x = 0; x < Width; x++)
            {
                var place = new Vector3(x, y, 0);
                int thing = letters.IndexOf(At(place));
                if (thing >= 0)
                    Instantiate(things[thing], place, Quaternion.identity);
            }
    }
}

using VexilEngine;

// What all know of a skater: his name, his colour and his stars.
public class Badge : MonoBehaviour
{
    public Renderer coat;
    public Color[] colors;

    private static int skaters;                 // Only the host counts them.
    private string player = "";
    private int stars;

    private void Start()
    {
        if (Shared.IsHost())
            Tell("SetColor", "" + skaters++ % colors.Length);
    }

    public void Introduce(string name)
    {
        Tell("SetName", name);
    }

    public void Win()
    {
        Tell("SetStars", "" + (stars + 1));
    }

    private void Tell(string method, string words)
    {
        Shared.Call(GetComponent<NetworkView>(), method, words, To.All, kept: true);
    }

    [RPC]
    private void SetColor(string number)
    {
        coat.material.color = colors[int.Parse(number)];
    }

    [RPC]
    private void SetName(string name)
    {
        player = name;
    }

    [RPC]
    private void SetStars(string number)
    {
        stars = int.Parse(number);
    }

    private void OnGUI()
    {
        Vector3 head = Camera.main.WorldToScreenPoint(coat.transform.TransformPoint(0, 2.2f, 0));
        if (head.z > 0)                         // Else he is behind the camera.
            GUI.Box(new Rect(head.x - 40, Screen.height - head.y - 20, 80, 20), player + "  " + stars);
    }
}

using VexilEngine;

// One player is the host, and his friends join him.
public class Lobby : MonoBehaviour
{
    public GameObject skater;
    public int port = 25000;                    // The same for all.

    private const int friends = 7;              // Who can join.

    private static string player = System.Environment.UserName;
    private static string address = "127.0.0.1";    // This machine.
    private static bool plays;
    private string news = "";
    private string home;

    private void Awake()
    {
        Application.runInBackground = true;     // Else all would wait for who looks at another window.
        home = Application.loadedLevelName;
        if (plays)
            Destroy(gameObject);                // The lobby by which he joined comes along to each level.
    }

    private void OnGUI()
    {
        if (news != "")
            GUI.Box(new Rect(60, 290, 360, 22), news);
        if (plays)
        {
            if (GUI.Button(new Rect(415, 10, 55, 24), "Leave"))
                Shared.Leave();
            if (Shared.IsHost() && GUI.Button(new Rect(415, 40, 55, 24), "Go on"))
                TakeAllTo((Application.loadedLevel + 1) % Application.levelCount);
            return;
        }
        GUI.Box(new Rect(140, 90, 200, 130), "A lake for friends");
        GUI.Label(new Rect(150, 118, 60, 24), "Name");
        player = GUI.TextField(new Rect(210, 118, 120, 24), player);
        GUI.Label(new Rect(150, 148, 60, 24), "Address");
        address = GUI.TextField(new Rect(210, 148, 120, 24), address);
        if (GUI.Button(new Rect(150, 184, 85, 26), "Host") && !Shared.Host(port, friends))
            news = "Another copy on this machine is the host. Join that one.";
        if (GUI.Button(new Rect(245, 184, 85, 26), "Join"))
            news = Shared.Join(address, port) ? "Looking for " + address + " ..." : address + " is no address.";
    }

    private void OnServerInitialized()
    {
        news = "Friends join " + Shared.GetAddress();
        Begin();
    }

    private void OnConnectedToServer()
    {
        news = "";
        Begin();
    }

    private void Begin()
    {
        plays = true;
        DontDestroyOnLoad(gameObject);
        Vector3 place = transform.position + Random.Range(-3f, 3f) * Vector3.right;
        Shared.Create(skater, place, transform.rotation).GetComponent<Badge>().Introduce(player);
    }

    // For the host's scripts. Whoever joins later follows from level to level.
    public void TakeAllTo(int level)
    {
        Shared.Call(GetComponent<NetworkView>(), "Enter", "" + level, To.All, kept: true);
    }

    [RPC]
    private void Enter(string level)
    {
        Application.LoadLevel(int.Parse(level));
    }

    private void OnFailedToConnect(int why)
    {
        const int full = 18;
        news = (why == full ? "There is no more room at " : "Nobody is the host at ") + address + ".";
    }

    // Only the host hears this.
    private void OnPlayerDisconnected(NetworkPlayer who)
    {
        Shared.RemoveAllOf(who.id);
    }

    private void OnDisconnectedFromServer(int why)
    {
        plays = false;
        Destroy(gameObject);
        Application.LoadLevel(home);
    }
}

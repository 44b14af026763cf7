using VexilEngine;

/// <summary>What the scripts have seen, a line for each thing.</summary>
public static class Journal
{
    private static string s_Text = "";

    public static void Note(string line) => s_Text += line + "\n";

    public static string Take()
    {
        string text = s_Text;
        s_Text = "";
        return text;
    }
}

/// <summary>Notes the network's messages, and what other players say.</summary>
public class Witness : MonoBehaviour
{
    void OnLevelWasLoaded(int level) => Journal.Note("OnLevelWasLoaded " + level);
    void OnServerInitialized(NetworkPlayer player) => Journal.Note("OnServerInitialized " + player.id);
    void OnPlayerConnected(NetworkPlayer player) => Journal.Note("OnPlayerConnected " + player.id);
    void OnPlayerDisconnected(NetworkPlayer player) => Journal.Note("OnPlayerDisconnected " + player.id);
    void OnConnectedToServer() => Journal.Note("OnConnectedToServer");
    void OnDisconnectedFromServer(int why) => Journal.Note("OnDisconnectedFromServer " + why);
    void OnFailedToConnect(int why) => Journal.Note("OnFailedToConnect " + why);
    void OnFailedToConnectToMasterServer(int why) => Journal.Note("OnFailedToConnectToMasterServer " + why);
    void OnDisconnectedFromMasterServer(int why) => Journal.Note("OnDisconnectedFromMasterServer " + why);
    void OnMasterServerEvent(int what) => Journal.Note("OnMasterServerEvent " + what);

    [RPC]
    void Enter(int level) => Application.LoadLevel(level);

    [RPC]
    void Say(string text, NetworkMessageInfo info) => Journal.Note(info.sender.id + " says " + text);
}

/// <summary>Notes its creation, each new place along x, and its end.</summary>
public class Pawn : MonoBehaviour
{
    private float m_X;

    void OnNetworkInstantiate(NetworkMessageInfo info) => Journal.Note(name + " made by " + info.sender.id);
    void OnDestroy() => Journal.Note(name + " is gone");

    void Update()
    {
        if (transform.localPosition.x == m_X) return;
        m_X = transform.localPosition.x;
        Journal.Note(name + " at " + (int)m_X);
    }
}

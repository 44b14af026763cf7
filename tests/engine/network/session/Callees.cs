using System;
using System.Collections;
using System.Runtime.CompilerServices;
using VexilEngine;

/// <summary>Methods that other players may call, and some that they may not.</summary>
public class Callee : MonoBehaviour
{
    [RPC]
    void Everything(bool flag, int number, float ratio, string text, NetworkMessageInfo info, Vector3 point,
                    Quaternion turn, NetworkViewID view, NetworkPlayer player, byte[] bytes, byte[] none)
    {
        Journal.Note(flag + " " + number + " " + (int)(ratio * 100) + " " + text + " " + player.id);
        Journal.Note((int)point.x + "," + (int)point.y + "," + (int)point.z + " " + (int)turn.x + "," + (int)turn.w);
        Journal.Note(view.levelPrefix + ":" + view.number + ":" + view.type);
        Journal.Note(BitConverter.ToString(bytes) + " " + none.Length);
        Journal.Note("from " + info.sender.id + " to " + info.viewID.number + " at " + (int)info.timestamp);
    }

    [RPC] void Number(int number) => Journal.Note("number " + number);
    [RPC] void Bytes(byte[] bytes) => Journal.Note("bytes");
    [RPC] void Ints(int[] numbers) => Journal.Note("ints");
    [RPC] void Wide(double number) => Journal.Note("wide");
    [RPC] void ByReference(ref int number) => Journal.Note("by reference");
    [RPC] void Length(string text) => Journal.Note(text == null ? "null" : "length " + text.Length);
    [RPC] void Picky(int number) => throw new Exception("not for me");

    [RPC]
    IEnumerator Twice()
    {
        Journal.Note("now");
        yield return null;
        Journal.Note("later");
    }

    // Another class has the attribute on this name, so the name is known to the network.
    void Secret() => Journal.Note("secret");
    void Unlisted() => Journal.Note("unlisted");
}

public class SecondCallee : MonoBehaviour
{
    [RPC] void Number(int number) => Journal.Note("second number");
    [RPC] void Picky(int number) => Journal.Note("second picked " + number);
    [RPC] void Secret() => Journal.Note("second secret");
}

/// <summary>Notes when its messages were sent, in milliseconds, and by whom.</summary>
public class Timekeeper : MonoBehaviour
{
    void OnNetworkInstantiate(NetworkMessageInfo info) => Stamp(info);
    [RPC] void Stamp(NetworkMessageInfo info) => Journal.Note("at " + Math.Round(1000 * info.timestamp) + " by " + info.sender.id);
}

/// <summary>Starts in the team that he has been given by then.</summary>
public class Recruit : MonoBehaviour
{
    private int m_Team;

    void Start() => Journal.Note("starts in team " + m_Team);
    [RPC] void Number(int number) => m_Team = number;
}

/// <summary>Keeps a number in step.</summary>
public class Counter : MonoBehaviour
{
    private int m_Count = 7;
    private BitStream m_Kept;

    [MethodImpl(MethodImplOptions.InternalCall)]
    private static extern bool Serialize(BitStream stream, ref int value);

    void OnSerializeNetworkView(BitStream stream, NetworkMessageInfo info)
    {
        m_Kept = stream;
        Serialize(stream, ref m_Count);
        if (info.sender.id >= 0) Journal.Note("count " + m_Count + " from " + info.sender.id);
    }

    void Increment() => ++m_Count;
    bool IsKeptStreamBound() => Serialize(m_Kept, ref m_Count);
}

/// <summary>Says something to all copies of its object as soon as that is made, and whenever a player joins.</summary>
public class Herald : MonoBehaviour
{
    [MethodImpl(MethodImplOptions.InternalCall)]
    private static extern void Announce();

    void Awake() { if (name.EndsWith("(Clone)")) Announce(); }
    void OnPlayerConnected() => Announce();
}

/// <summary>Goes on as the host when the last one has gone.</summary>
public class Heir : MonoBehaviour
{
    [MethodImpl(MethodImplOptions.InternalCall)]
    private static extern void TakeOver();

    void OnDisconnectedFromServer() => TakeOver();
}

/// <summary>Destroys all that is called "Victim", itself included, from the callback that the test names.</summary>
public class Wrecker : MonoBehaviour
{
    private void Wreck(string callback)
    {
        if (GameObject.Find("Wreck " + callback) == null) return;
        Journal.Note(callback);
        for (GameObject victim; (victim = GameObject.Find("Victim") ?? GameObject.Find("Victim(Clone)")) != null;)
        {
            DestroyImmediate(victim);
        }
    }

    void Awake() { if (name == "Victim(Clone)") Wreck("Awake"); }
    void OnPlayerConnected() => Wreck("OnPlayerConnected");
    void OnPlayerDisconnected() => Wreck("OnPlayerDisconnected");
    void OnNetworkInstantiate(NetworkMessageInfo info) => Wreck("OnNetworkInstantiate");

    void OnSerializeNetworkView(BitStream stream, NetworkMessageInfo info)
    {
        Wreck(info.sender.id < 0 ? "Sending" : "Receiving");
    }

    [RPC]
    void Explode()
    {
        Wreck("Explode");
        throw new Exception("so that the next script is tried");
    }
}

/// <summary>Plays by the calls of samples/friends.</summary>
public class Guest : MonoBehaviour
{
    bool Host() => Shared.Host(0, 3);
    bool Join() => Shared.Join("127.0.0.1", 1);
    void Leave() => Shared.Leave();
    bool Owns() => Shared.IsMine(GetComponent<NetworkView>());
    bool Hosts() => Shared.IsHost();
    void Greet() => Shared.Call(GetComponent<NetworkView>(), "Say", "hello", To.All);
}

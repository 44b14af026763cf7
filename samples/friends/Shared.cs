using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;
using VexilEngine;

// Who hears a call. `One` is the player with the given number; the host's is 0.
public enum To : byte { Host, Others, All, One }

// Plays with friends. Shared.cpp does the work.
public static class Shared
{
    [MethodImpl(InternalCall)] public static extern bool Host(int port, int friends);
    [MethodImpl(InternalCall)] public static extern bool Join(string address, int port);
    [MethodImpl(InternalCall)] public static extern void Leave();

    // What friends in the same network type to join this machine.
    [MethodImpl(InternalCall)] public static extern string GetAddress();

    // Both are true for who plays alone.
    [MethodImpl(InternalCall)] public static extern bool IsHost();
    [MethodImpl(InternalCall)] public static extern bool IsMine(NetworkView view);

    // Runs a method of a script beside that view, which has the attribute RPC and takes a string. If it is `kept`, also
    // for whoever joins later.
    [MethodImpl(InternalCall)]
    public static extern void Call(NetworkView view, string method, string words, To to, bool kept = false,
        int player = 0);

    // Copies a prefab for all. The project's `m_AssetToPrefab` numbers it.
    public static GameObject Create(GameObject prefab, Vector3 place, Quaternion turn) =>
        Create(prefab, ref place, ref turn);

    [MethodImpl(InternalCall)]
    private static extern GameObject Create(GameObject prefab, ref Vector3 place, ref Quaternion turn);

    // Destroys its object for all.
    [MethodImpl(InternalCall)] public static extern void Remove(NetworkView view);

    // What a player who has left had created. Only the host may do so.
    [MethodImpl(InternalCall)] public static extern void RemoveAllOf(int player);
}

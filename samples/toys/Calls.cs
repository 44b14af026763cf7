using System.Runtime.CompilerServices;
using VexilEngine;
using static System.Runtime.CompilerServices.MethodImplOptions;

// Both classes are bound in Calls.cpp. A structure, such as a Vector3, is passed by `ref` or `out`.

public static class Rays
{
    // The first collider on the way from there, or null. -1 stands for all layers.
    [MethodImpl(InternalCall)]
    public static extern Collider Cast(ref Vector3 from, ref Vector3 way, float range, int layers, out Vector3 place);
}

public static class Bodies
{
    // In metres a second.
    [MethodImpl(InternalCall)]
    public static extern Vector3 GetVelocity(Rigidbody body);

    [MethodImpl(InternalCall)]
    public static extern void SetVelocity(Rigidbody body, ref Vector3 velocity);

    // Adds to what it has.
    public static void Push(Rigidbody body, Vector3 change)
    {
        Vector3 velocity = GetVelocity(body) + change;
        SetVelocity(body, ref velocity);
    }
}

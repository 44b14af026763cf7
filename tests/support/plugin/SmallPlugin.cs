using System.Runtime.CompilerServices;

/// <summary>Little code, and more internal calls than that. None of them is bound.</summary>
public static class SmallPlugin
{
    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void First();

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Second();

    [MethodImpl(MethodImplOptions.InternalCall)]
    public static extern void Third();

    public static int Last() => 4;
}

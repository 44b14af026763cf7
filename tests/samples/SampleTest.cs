using System;
using System.Runtime.CompilerServices;
using System.Threading;
using VexilEngine;

/// The base of tests that play a sample. Its screen has 480 x 320 pixels, and the mouse is a finger.
public abstract class SampleTest : AppTest
{
    /// All texts on the screen, by `OnGUI` and of each `GUIText`, a line for each.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern string ReadScreen();

    /// Another number for each picture that it shows; 0 for none.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern int HashPicture(Renderer renderer);

    /// Puts a text on the web, on this machine, and answers its address. The rest of the web is out of reach.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern string Serve(string text);

    /// Has this test played by a second player as well, in a process of his own, and answers whether this is the first
    /// one. From then on, the two take turns, frame by frame.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern bool BringFriend();

    /// Yield it to wait until the other player has called it as often. Who ended first would be missed.
    protected Coroutine Meet()
    {
        Reach();
        return Until(HasFriendReached, 60, "the friend has come as far");
    }

    [MethodImpl(MethodImplOptions.InternalCall)]
    private static extern void Reach();

    [MethodImpl(MethodImplOptions.InternalCall)]
    private static extern bool HasFriendReached();

    /// The same for both, and free when they began.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern int GetPort();

    /// Yield it to wait for a film, the web or another player. They have clocks of their own, which nothing drives.
    protected Coroutine Await(Func<bool> condition, string what)
    {
        return Until(() => { Thread.Sleep(5); return condition(); }, 60, what);
    }

    /// Whether the player sees that place, if nothing hides it.
    protected static bool IsInPicture(Vector3 place)
    {
        Vector3 point = Camera.main.WorldToScreenPoint(place);
        return point.z > 0 && new Rect(0, 0, Screen.width, Screen.height).Contains(point);
    }
}

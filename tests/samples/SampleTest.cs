using System.Collections;
using System.Runtime.CompilerServices;
using VexilEngine;

/// The base of tests that play a sample. Points are in pixels from the lower left of a screen of 480 x 320, and scripts
/// see touches and keys in the next frame. The mouse is a finger.
public abstract class SampleTest : AppTest
{
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern void Press(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern void Move(int finger, float x, float y);

    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern void Release(int finger);

    /// `key` is named as in the key map.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern void SetKey(string key, bool down);

    /// All texts on the screen, by `OnGUI` and of each `GUIText`, a line for each.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern string ReadScreen();

    /// Another number for each picture that it shows; 0 for none.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern int HashPicture(Renderer renderer);

    /// Saves the next frame as `name`.png if SAMPLE_PICTURES names a folder.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern void Photograph(string name);

    /// Puts a text on the web, on this machine, and answers its address. The rest of the web is out of reach.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern string Serve(string text);

    /// Has this test played by a second player as well, in a process of his own, and answers whether this is the first
    /// one. From then on, the two take turns, frame by frame.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern bool BringFriend();

    /// The same for both, and free when they began.
    [MethodImpl(MethodImplOptions.InternalCall)]
    protected static extern int GetPort();

    /// Whether the player sees that place, if nothing hides it.
    protected static bool IsInPicture(Vector3 place)
    {
        Vector3 point = Camera.main.WorldToScreenPoint(place);
        return point.z > 0 && new Rect(0, 0, Screen.width, Screen.height).Contains(point);
    }

    protected Coroutine Tap(float x, float y) => StartCoroutine(TapAt(x, y));

    private IEnumerator TapAt(float x, float y)
    {
        const int Finger = 9;
        Press(Finger, x, y);
        yield return Frames(2);
        Release(Finger);
        yield return Frames(2);
    }
}

using System.Collections;
using System.Runtime.CompilerServices;
using VexilEngine;

// Shows a film on its object, again and again. Space stops it, and lets it go on.
public class Film : MonoBehaviour
{
    public string address;                      // A file beside the project, or a film from the web.

    private bool stands;

    private IEnumerator Start()
    {
        while (true)
        {
            Show(gameObject, address, stands ? 0 : Time.deltaTime);
            yield return null;
        }
    }

    private void Update()
    {
        foreach (Touch touch in Input.touches)
            if (touch.position.y < 0 && touch.phase == TouchPhase.Began)    // See keymap.txt.
                stands = !stands;
    }

    // Begins the film if it is not on, and goes on by so many seconds. False once it is over. Film.cpp does the work.
    [MethodImpl(MethodImplOptions.InternalCall)]
    private static extern bool Show(GameObject screen, string address, float seconds);
}

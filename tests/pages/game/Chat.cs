using System.Collections;
using VexilEngine;

public class Chat : MonoBehaviour
{
    private IEnumerator Start()
    {
        var line = iPhoneKeyboard.Open("", iPhoneKeyboardType.Default, false, false, false);
        yield return line;                                      // Until Enter.
        Debug.Log("Typed: " + line.text);
    }
}

using System.Collections;
using VexilEngine;

public class Yielder : MonoBehaviour
{
    private IEnumerator Start()
    {
        while (true)
            yield return null;
    }
}

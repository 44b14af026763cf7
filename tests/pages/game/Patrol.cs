using System.Collections;
using VexilEngine;

public class Patrol : MonoBehaviour
{
    public Vector3 way = new Vector3(4, 0, 0);
    public float seconds = 2;

    // A coroutine: it goes on in the next frame, or after a while.
    private IEnumerator Start()
    {
        while (true)
        {
            Vector3 from = transform.position;
            for (float time = 0; time < seconds; time += Time.deltaTime)
            {
                transform.position = Vector3.Lerp(from, from + way, time / seconds);
                yield return null;
            }
            yield return new WaitForSeconds(1);
            way = -way;
        }
    }
}

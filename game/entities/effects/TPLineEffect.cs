using System.Collections;
using VexilEngine;

/// A bolt of lightning, drawn anew many times a second with the line renderer on its object.
public class TPLineEffect : MonoBehaviour
{
    const int PointCount = 30;
    const float HeightSpread = 8;
    static readonly Vector3 Root = new Vector3(0, 5, 0);

    /// From one point to the next, before the random kinks.
    public Vector3 step;
    /// The largest sideways kink.
    public float spread;

    void OnEnable() => StartCoroutine(Flicker(GetComponent<LineRenderer>()));

    void OnDisable()
    {
        StopAllCoroutines();
        renderer.SetShown(false);
    }

    IEnumerator Flicker(LineRenderer line)
    {
        line.enabled = true;
        line.SetVertexCount(PointCount);
        while (true)
        {
            Vector3 point = Root;
            for (int i = 0; i < PointCount; i++)
            {
                line.SetPosition(i, point);
                point += step + TPGround.RandomOffset(spread).AtHeight(Random.Range(-HeightSpread, HeightSpread));
            }
            yield return new WaitForSeconds(Random.Range(0.03f, 0.1f));
        }
    }
}

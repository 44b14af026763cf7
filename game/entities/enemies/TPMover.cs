using System.Collections;
using VexilEngine;

/// A mortar that keeps the hero in its sights and fires volleys of shells at him.
public class TPMover : MonoBehaviour
{
    const float ShotInterval = 0.3f;
    const float VolleyPause = 5;

    public Transform muzzle;
    /// One volley fires each of them once.
    public TPSpawnedProp[] shots;

    void Start() => StartCoroutine(Volley());

    void Update() => muzzle.LookAt(TPGameState.heroTransform);

    IEnumerator Volley()
    {
        while (true)
        {
            foreach (TPSpawnedProp shot in shots)
            {
                shot.transform.position = muzzle.position;
                shot.enabled = true;
                yield return new WaitForSeconds(ShotInterval);
            }
            yield return new WaitForSeconds(VolleyPause);
        }
    }
}

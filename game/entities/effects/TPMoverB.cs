using System.Collections;
using VexilEngine;

/// A mote that spirals into the dome, rests, and starts again from outside for as long as the dome stands.
public class TPMoverB : MonoBehaviour
{
    const float ArrivalDistance = 2;

    public Transform centre;
    public Renderer bodyRenderer;
    /// In degrees and in units per second.
    public int turnRate;
    public int forwardSpeed;
    /// In seconds.
    public float restTime;
    /// Local.
    public Vector3 startPosition;

    void OnEnable() => StartCoroutine(Circle());

    void OnDisable()
    {
        StopAllCoroutines();
        bodyRenderer.SetShown(false);
    }

    IEnumerator Circle()
    {
        while (TPStageProp.sheltering)
        {
            transform.localPosition = startPosition;
            yield return null;
            bodyRenderer.enabled = true;
            while (Vector3.Distance(centre.position, transform.position) >= ArrivalDistance)
            {
                transform.LookAt(centre);
                transform.Advance(forwardSpeed);
                transform.RotateAround(centre.position, Vector3.up, turnRate * Time.deltaTime);
                yield return null;
            }
            yield return new WaitForSeconds(restTime);
            bodyRenderer.enabled = false;
        }
        enabled = false;
    }
}

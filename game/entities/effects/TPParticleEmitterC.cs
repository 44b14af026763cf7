using System.Collections;
using VexilEngine;

/// A ray from above that holds still, then lashes to and fro ever faster, marking the ground where it strikes.
public class TPParticleEmitterC : TPParticleLine
{
    const float StillTime = 2;
    const float PitchSpeed = 10;
    static readonly Vector3 StartAngles = new Vector3(20, 40, 0);
    /// For each lash: degrees per second of yaw, the factor of `PitchSpeed`, and seconds.
    static readonly Vector3[] Lashes =
    {
        new Vector3(-450, 1, 0.15f), new Vector3(530, 2.5f, 0.14f), new Vector3(-630, 3.9f, 0.13f),
        new Vector3(750, 5.2f, 0.12f), new Vector3(-890, 6.4f, 0.1f), new Vector3(1050, 7.4f, 0.06f),
    };

    public Transform groundMark;

    Vector3 lash;

    protected override void OnEnable()
    {
        base.OnEnable();
        origin.localEulerAngles = StartAngles;
        lash = Vector3.zero;
        StartCoroutine(Spin());
    }

    protected override void OnPlaced(Vector3 position)
    {
        if (Mathf.Abs(position.y) < 1)
            groundMark.PlaceUnder(position, 1);
    }

    void Update()
    {
        origin.Rotate(Vector3.right, PitchSpeed * lash.y * Time.deltaTime);
        origin.Rotate(Vector3.up, lash.x * Time.deltaTime, Space.World);
    }

    IEnumerator Spin()
    {
        yield return new WaitForSeconds(StillTime);
        foreach (Vector3 next in Lashes)
        {
            lash = next;
            yield return new WaitForSeconds(lash.z);
        }
        lash = Vector3.zero;
    }
}

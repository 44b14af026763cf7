using System.Collections;
using VexilEngine;

/// A mortar's shell: it climbs, hangs over the hero while a ring on the ground warns him, and falls.
public class TPSpawnedProp : TPMissile
{
    const float ClimbHeight = 180;
    const float LandingSpread = 3;
    const float RingSize = 15;
    const int RingPasses = 5;
    const int RingStepsPerPass = 5;
    const float RingTurn = 5.4f;
    static readonly Vector3 RecalledPosition = new Vector3(300, 200, 0);
    static readonly Color RingColor = new Color(1, 1, 0, 0.7f);

    public Renderer ringRenderer;
    /// Seconds at the top of its climb.
    public float hoverTime = 0.3f;

    protected override string ModelName => TPObjectNames.Wisp;

    protected override Vector3 ParkPosition => new Vector3(-200, 200, -300);

    /// Takes it out of the air without a burst, ready for the next volley.
    public void Park()
    {
        Retire();
        cachedTransform.position = RecalledPosition;
    }

    protected override void OnLaunch()
    {
        cachedTransform.rotation = NoseUp;
        ringRenderer.material.color = RingColor;
        StartCode(FlightProgram);
    }

    protected override void OnContact(Collider other)
    {
        Debug.Log($"A shell meets {other.name} at {Time.time}");
        if (other.Tag() == TPTag.Shelter)
            StartCode(code => DrawnToDome(code, 10, 0.8f));
        else if (other.Tag() != TPTag.Neutral)
            Burst(Vector3.zero);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        ringRenderer.SetShown(false);
    }

    IEnumerator FlightProgram(TPCode code)
    {
        yield return code.StartHere();
        yield return code.MoveByEaseIn(cachedTransform.forward * ClimbHeight, 1.8f);
        yield return code.Wait(hoverTime);

        Vector3 landingPoint = TPGameState.heroTransform.position + TPGround.RandomOffset(LandingSpread);
        this.SetLocalPosition(landingPoint.AtHeight(cachedTransform.position.y));
        cachedTransform.Rotate(Vector3.right, 180);
        yield return StartCoroutine(RingPulse(landingPoint));
        yield return code.MoveToEaseIn(landingPoint.AtHeight(5), 2.2f);
        Burst(Vector3.zero);
    }

    /// The ring turns as it shrinks and grows.
    IEnumerator RingPulse(Vector3 landingPoint)
    {
        Transform ring = ringRenderer.transform;
        ring.PlaceUnder(landingPoint, 0.3f);
        ring.localScale = new Vector3(RingSize, 0, RingSize);
        ringRenderer.enabled = true;
        for (int step = 0; step < RingPasses * RingStepsPerPass; step++)
        {
            bool shrinking = step / RingStepsPerPass % 2 == 0;
            ring.localScale += new Vector3(1, 0, 1) * (shrinking ? -1 : 1);
            ring.Rotate(Vector3.up, RingTurn);
            yield return new WaitForSeconds(0.06f);
        }
        yield return new WaitForSeconds(0.3f);
        ringRenderer.enabled = false;
    }
}

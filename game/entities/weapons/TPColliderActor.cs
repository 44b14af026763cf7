using System.Collections;
using VexilEngine;

/// The launcher's rocket. It leaves nose-up, levels off and flies the way the hero faced; whatever it meets sets off a
/// blast that also catches the neighbours. The object carries a trigger sphere.
public class TPColliderActor : TPMissile
{
    const float Speed = 250;
    const float FlightTime = 1.5f;
    const float FlightRadius = 8.5f;
    const float BlastRadius = 25;
    const float ClimbAngle = 30;
    const float SinkSpeed = 20;
    const float ClimbHeight = 4;

    bool exploding;

    protected override string ModelName => TPObjectNames.Rocket;

    protected override Vector3 ParkPosition => new Vector3(-300, 200, -300);

    protected override void OnLaunch()
    {
        exploding = false;
        GetComponent<SphereCollider>().radius = FlightRadius;
        StartCoroutine(LevelOff(TPGameState.heroTransform.eulerAngles.y));
        StartCoroutine(Expire());
    }

    protected override void OnContact(Collider other)
    {
        if (!exploding)
            StartCoroutine(Explode());
    }

    void Update()
    {
        cachedTransform.Advance(Speed);
        CastShadow();
    }

    /// It climbs for two frames. Where these are long it comes down again, or it would fly over mites.
    IEnumerator LevelOff(float heading)
    {
        float height = cachedTransform.position.y + ClimbHeight;
        for (int step = 1; step <= 2; step++)
        {
            cachedTransform.eulerAngles = new Vector3(-ClimbAngle + step * ClimbAngle / 4, heading, 0);
            cachedTransform.Translate(Vector3.down * (SinkSpeed * Time.deltaTime));
            yield return null;
        }
        cachedTransform.eulerAngles = new Vector3(0, heading, 0);
        cachedTransform.position = cachedTransform.position.AtHeight(height);
    }

    IEnumerator Expire()
    {
        yield return new WaitForSeconds(FlightTime);
        Retire();
    }

    IEnumerator Explode()
    {
        exploding = true;
        GetComponent<SphereCollider>().radius = BlastRadius;
        TPSoundBank.Play(TPSound.RocketBurst);
        TPSceneObjects.SpawnFacingFlashB(cachedTransform.position, cachedTransform);
        DropModel();
        yield return new WaitForSeconds(0.1f);
        Retire();
    }
}

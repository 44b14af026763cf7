using System.Collections;
using VexilEngine;

/// The lamplighter of the front end. Each time he is enabled he strolls over to the page the menu is opening, while
/// the view swells and settles.
public class TPAnimatedActor : TPActor
{
    const float WalkClipSpeed = 0.7f;
    const float WalkTime = 1.2f;
    const float TurnTime = 0.3f;
    const float WidestView = 40;
    const float SettledView = 26;
    /// In units per second.
    const float ForwardSpeed = 18;
    static readonly Vector3 MainPlace = new Vector3(-3.4f, -5, 11);
    static readonly Vector3 OptionsPlace = new Vector3(-20.5f, -5.2f, -2.5f);
    static readonly Vector3 RecordsPlace = new Vector3(16, -5, 4);

    public Animation anim;
    public Camera viewCamera;

    /// Straight ahead, until it is stopped.
    public IEnumerator WalkForward()
    {
        while (true)
        {
            cachedTransform.Advance(ForwardSpeed);
            yield return null;
        }
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        // He may still be on his way to the page that is being closed.
        StopAllPrograms();
        switch (TPFrontEndMenu.actorAnimation)
        {
            case TPActorWalk.ToOptions:
                StartCode(code => Walk(code, OptionsPlace, 95, setOffHeading: 210));
                break;
            case TPActorWalk.FromOptions:
                StartCode(code => Walk(code, MainPlace, 160));
                break;
            case TPActorWalk.ToRecords:
                StartCode(code => Walk(code, RecordsPlace, 220));
                break;
            case TPActorWalk.FromRecords:
                StartCode(code => Walk(code, MainPlace, 154));
                break;
        }
    }

    /// The place is local; the headings are in degrees.
    IEnumerator Walk(TPCode code, Vector3 place, float heading, float? setOffHeading = null)
    {
        anim[TPClips.Run].speed = WalkClipSpeed;
        anim.PlayLoop(TPClips.Run);
        yield return null;
        StartCoroutine(ZoomPulse());
        if (setOffHeading.HasValue)
            yield return code.RotateTo(Vector3.up, setOffHeading.Value, TurnTime);
        yield return code.MoveTo(place, WalkTime);
        yield return code.RotateTo(Vector3.up, heading, TurnTime);
        anim.PlayLoop(TPClips.Idle);
        enabled = false;
    }

    IEnumerator ZoomPulse()
    {
        var pause = new WaitForSeconds(0.03f);
        float view = viewCamera.fieldOfView;
        for (float step = 0; view <= WidestView; step += 0.2f)
        {
            viewCamera.fieldOfView = view += step;
            yield return pause;
        }
        for (float step = 0; view >= SettledView; step += 0.05f)
        {
            viewCamera.fieldOfView = view -= step;
            yield return pause;
        }
    }
}

using System.Collections;
using VexilEngine;

/// The dome. The hero throws it; it lands, unfolds, and for twelve seconds its field protects him and draws creatures
/// and shots toward it. The object carries the field's trigger sphere.
public class TPStageProp : TPActor
{
    const float FieldRadius = 220;
    const float ThrowDistance = 65;
    const float UnfoldStepTime = 0.2f;
    const float CountdownStep = 0.5f;
    /// The ticking stops with this many seconds left; with `ShortestSavedTime` or less the dome is not saved.
    const float SilentTime = 1;
    const float ShortestSavedTime = 3;
    static readonly Vector3 SpinnerSpread = new Vector3(15, 8, 15);

    /// The dome stands.
    public static bool sheltering;
    /// Seconds for which it will go on standing.
    public static float shelterTime;

    /// The folded dome, shown in flight, and the unfolded one.
    public Renderer domeRenderer;
    public Renderer canopyRenderer;
    /// Effects that go off one after another as it unfolds.
    public Behaviour[] unfoldParts;
    /// Children that get a new random place with each throw.
    public Transform[] spinners;
    public AudioClip landClip;
    public AudioClip tickClip;

    public static void SaveState()
    {
        TPSavedObject saved = TPSavedObject.Dome;
        saved.IsActive = shelterTime > ShortestSavedTime;
        if (!saved.IsActive)
            return;
        PlayerPrefs.SetFloat(saved.Key(TPSavedObject.Value), shelterTime);
        saved.SavePlace(TPStageObjects.stageProp.transform);
    }

    /// A saved dome comes back standing, with the whole seconds it had left.
    public void RestoreState()
    {
        TPSavedObject saved = TPSavedObject.Dome;
        if (!saved.IsActive)
            return;
        enabled = true;
        StopAllPrograms();
        cachedTransform.position = saved.PlaceAt(0);
        shelterTime = TPSaveKeys.ReadInt(saved.Key(TPSavedObject.Value), 0, (int)TPGameState.ShelterDuration);
        StartCode(Shelter);
    }

    /// Takes it off the field at once.
    public void Withdraw() => enabled = false;

    public override void OnInitialize()
    {
        sheltering = false;
        shelterTime = 0;
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        shelterTime = TPGameState.ShelterDuration;
        domeRenderer.enabled = true;
        canopyRenderer.enabled = false;
        foreach (Transform spinner in spinners)
            spinner.localPosition = TPTweenMath.RandomVector3(-SpinnerSpread, SpinnerSpread);
        StartCode(Throw);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        sheltering = TPPlayer.inShelter = false;
        shelterTime = 0;
        if (!gameObject.active)
            return;
        TPSceneObjects.EndDomeField();
        GetComponent<SphereCollider>().radius = 0;
        cachedTransform.position = TPStageObjects.ParkPosition;
    }

    IEnumerator Throw(TPCode code)
    {
        Vector3 heading = TPGameState.heroTransform.forward.OnGround();
        yield return code.StartHere();
        yield return code.MoveInArc(heading * ThrowDistance, 60, 55, 0.5f);
        StartCode(Shelter);
        foreach (Behaviour part in unfoldParts)
        {
            part.enabled = true;
            TPSoundBank.Play(landClip);
            yield return code.Wait(UnfoldStepTime);
        }
    }

    IEnumerator Shelter(TPCode code)
    {
        sheltering = true;
        domeRenderer.enabled = false;
        // Thrown, the object ends up in the air; restored, it stands on the ground.
        TPGameState.shelterCentre = cachedTransform.position.AtHeight(5);
        canopyRenderer.transform.position = TPGameState.shelterCentre;
        canopyRenderer.enabled = true;
        TPSceneObjects.SpawnPropEffect(cachedTransform.position.AtHeight(15));
        GetComponent<SphereCollider>().radius = FieldRadius;
        StartCoroutine(Tick());

        for (; shelterTime > 0; shelterTime -= CountdownStep)
            yield return code.Wait(CountdownStep);
        enabled = false;
    }

    IEnumerator Tick()
    {
        while (shelterTime > SilentTime)
        {
            TPSoundBank.Play(tickClip);
            yield return new WaitForSeconds(tickClip.length);
        }
    }
}

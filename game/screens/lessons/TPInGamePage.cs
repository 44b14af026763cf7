using System.Collections;
using VexilEngine;

/// What the four lessons share. The menu enables one to run it and stops it when it opens. A lesson that has been done
/// offers the next button, which ends it.
public abstract class TPInGamePage : MonoBehaviour
{
    /// Seconds that an instruction stays, enough to read the longest, and between two steps of a lesson.
    protected const float MessageHold = 7;
    protected const float StepPause = 1.5f;
    /// The camera stops this far inside the edge of a lesson's field.
    const float CameraMargin = 50;
    const string CueClip = "LessonCue";
    static readonly Vector3 DronePark = new Vector3(-400, 400, -400);

    public TPInGameMenu menu;
    public Texture2D titleTexture;
    /// The groups of the HUD that this lesson needs throughout.
    public Transform[] lessonElements;
    /// Applauds a step that has been done.
    public Animation lessonAnimation;

    readonly TPButtonSet buttons = new TPButtonSet();
    bool nextOffered;

    /// Ends the lesson, wherever it is, and clears the field.
    public void Stop()
    {
        if (!enabled)
            return;
        enabled = nextOffered = false;
        StopAllCoroutines();
        TearDown();

        TPPlayer.SetOnFoot(false);
        menu.nextButton.picture.enabled = menu.donePicture.enabled = false;
        menu.LayoutPage();
    }

    /// The lesson, from its start to its goal.
    protected abstract IEnumerator Teach();

    /// Takes away what the lesson has put in the field.
    protected abstract void TearDown();

    /// The goal has been reached.
    protected virtual void OnTaught() => OfferNext();

    protected virtual void FinishLesson()
    {
        TPHud.ClearNotice();
        menu.donePicture.enabled = true;
    }

    protected static void SetField(float halfSize)
    {
        TPGameState.stageHalfSize = halfSize;
        TPCameraZoom.edgeX = halfSize - CameraMargin;
    }

    protected static void CentreHero() => TPGameState.heroTransform.position = Vector3.zero;

    protected static void SetDroneSpeed(int speed)
    {
        TPInGameMenu.enemySpeed = speed;
        TPInGameMenu.enemySpeedOverride = TPInGameMenu.enemiesActive = true;
    }

    protected static void Release(TPEnemy1 drone, Vector3 place)
    {
        drone.enabled = false;
        drone.transform.position = place;
        drone.enabled = true;
    }

    protected static void Park(TPEnemy1[] drones)
    {
        foreach (TPEnemy1 drone in drones)
        {
            drone.enabled = false;
            drone.transform.position = DronePark;
        }
    }

    protected void OfferNext()
    {
        nextOffered = true;
        StartCoroutine(TPInGameMenu.FadeInElement(menu.nextButton.picture));
    }

    protected void Cue() => lessonAnimation.PlayOnce(CueClip);

    protected virtual void Awake() =>
        buttons.Add(menu.nextButton, () => StartCoroutine(ButtonReleased()), () => nextOffered);

    protected void OnEnable() => StartCoroutine(Run());

    protected void Update() => buttons.HandleTouches();

    IEnumerator Run()
    {
        Time.timeScale = 1;
        foreach (Transform group in lessonElements)
            TPInGameMenu.PlaceElement(group, true);
        CentreHero();
        TPGameState.playerFollower.enabled = true;

        yield return StartCoroutine(Teach());
        OnTaught();
    }

    IEnumerator ButtonReleased()
    {
        nextOffered = false;
        yield return StartCoroutine(menu.nextButton.Flash(TPInGameMenu.PressedTime));
        yield return StartCoroutine(TPInGameMenu.FadeOutElement(menu.nextButton.picture));
        FinishLesson();
    }
}

using System.Collections;
using VexilEngine;

/// The first lesson: walk about and collect three hearts.
public class TPInGamePage1 : TPInGamePage
{
    const float FieldHalfSize = 130;
    static readonly Vector3[] ItemPlaces = { new Vector3(0, 5, 60), new Vector3(-40, 5, -30), new Vector3(40, 5, -30) };
    static readonly Vector3 ItemPark = new Vector3(-500, 910, -500);

    /// The hearts.
    public TPLifeItem[] lessonItemsToCollect;

    int itemsCollected;

    /// Lets play go on, after two seconds on the clock, when the end of the lesson has frozen it.
    public Coroutine Countdown() => TPHud.ResumeCountdown();

    protected override void Awake()
    {
        base.Awake();
        foreach (TPLifeItem heart in lessonItemsToCollect)
            heart.Touched += () => itemsCollected++;
    }

    protected override IEnumerator Teach()
    {
        SetField(FieldHalfSize);
        itemsCollected = 0;
        TPGameState.lives = 1;
        TPHud.ShowLives(1);
        for (int i = 0; i < ItemPlaces.Length; i++)
        {
            lessonItemsToCollect[i].transform.position = ItemPlaces[i];
            lessonItemsToCollect[i].enabled = true;
        }
        TPInGameMenu.ShowMessage(TPLessonMessage.Move, MessageHold);

        while (itemsCollected < ItemPlaces.Length)
            yield return null;
        yield return new WaitForSeconds(1);
        Cue();
        TPGameState.playerFollower.enabled = false;
    }

    protected override void FinishLesson()
    {
        base.FinishLesson();
        Time.timeScale = 0;
    }

    protected override void TearDown()
    {
        foreach (TPLifeItem item in lessonItemsToCollect)
        {
            item.enabled = false;
            item.transform.position = ItemPark;
        }
    }
}

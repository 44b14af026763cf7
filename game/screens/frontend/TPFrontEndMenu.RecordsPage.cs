using System;
using System.Collections;
using VexilEngine;

/// The records page: one card for each difficulty, and the table of the card in front. A click on another card, a swipe
/// and the arrow keys turn them.
public partial class TPFrontEndMenu
{
    /// Seconds for each half of the camera's turn.
    const float RecordsTurnTime = 0.45f;
    /// The cards and the back button slide farther than the rows.
    const int LongSlideSteps = 101;
    // In pixels.
    const float RowStep = 3.7f;
    const float CardStep = 2;
    /// How many of those take a card to the next place.
    const int CardSteps = 21;
    const float ShortestSwipe = 3;
    /// The middle one of the three places, counted from the top.
    const int Front = 1;

    public TPRecordTable recordTable;
    /// Easy, normal and hard. A card's pressed look is its highlight.
    public TPButton[] recordCards;
    public TPButton recordsBackButton;
    public AudioClip swipeSound;

    /// The cards by their present place.
    TPButton[] cardStack;
    /// The finger that came down on a card, and where, until it is lifted.
    Touch? press;

    TPGameMode FrontMode => TPGameMode.Easy + Array.IndexOf(recordCards, cardStack[Front]);

    void SetUpRecordsPage()
    {
        cardStack = (TPButton[])recordCards.Clone();
        BringRecordsToFront();
        recordTable.Show(TPRecordTable.Load(FrontMode));
        AddButton(Page.Records, recordsBackButton, ClickPause + PagePause, TurnBackFromRecords);
    }

    /// Whoever has scores, but none in the middle difficulty, finds another one's card in front.
    void BringRecordsToFront()
    {
        int turn = Array.Find(new[] { 0, -1, 1 }, step => TPRecordTable.Load(TPGameMode.Normal + step)[0] > 0);
        Action move = turn != 0 ? Restack(turn) : () => { };
        for (int i = 0; i < CardSteps; i++)
            move();
    }

    IEnumerator TurnToRecords()
    {
        StartCoroutine(HideMainPage());
        Walk(TPActorWalk.ToRecords);
        yield return TurnCamera(TPCameraTurn.ToRecords, OptionsTurnTime);
        Coroutine table = StartCoroutine(SlideRecordTable(1));
        TurnCamera(TPCameraTurn.ToRecords, RecordsTurnTime);
        yield return table;
        livePage = Page.Records;
    }

    IEnumerator TurnBackFromRecords()
    {
        Walk(TPActorWalk.FromRecords);
        StartCoroutine(SlideRecordTable(-1));
        return TurnBack(TPCameraTurn.FromRecords, RecordsTurnTime);
    }

    /// A direction of 1 brings everything down into view, and -1 takes it up again.
    IEnumerator SlideRecordTable(int direction)
    {
        yield return StartCoroutine(recordTable.SlideRows(this, direction * RowStep));
        for (int i = recordCards.Length - 1; i >= 0; i--)
        {
            StartCoroutine(TPScreenMotion.SlideRow(recordCards[i].picture, null, LongSlideSteps, direction * CardStep));
            yield return new WaitForSeconds(0.04f);
        }
        StartCoroutine(recordTable.SlideHeader(direction * RowStep));
        yield return StartCoroutine(
            TPScreenMotion.SlideRow(recordsBackButton.picture, null, LongSlideSteps, direction * RowStep));
    }

    void HandleSwipes()
    {
        for (int i = 0; i < Input.touchCount && livePage == Page.Records; i++)
        {
            Touch touch = Input.GetTouch(i);
            Vector2? cursor = TPMenuKeys.CursorOf(touch);
            if (cursor.HasValue)
                LightCard(PlaceUnder(cursor.Value));
            int step = (int)TPMenuKeys.StepOf(touch).y;
            if (step != 0)
                StartCoroutine(TurnCards(-step));

            if (touch.phase == TouchPhase.Began && PlaceUnder(touch.position) >= 0)
                press = touch;
            if (!touch.IsLifted() || press?.fingerId != touch.fingerId)
                continue;

            float swipe = touch.position.y - press.Value.position.y;
            int turn = Mathf.Abs(swipe) >= ShortestSwipe ? Math.Sign(swipe) : PlaceUnder(press.Value.position) - Front;
            press = null;
            if (turn != 0)
                StartCoroutine(TurnCards(turn));
        }
    }

    /// Of the card that is seen there, or -1.
    int PlaceUnder(Vector2 point)
    {
        bool isFront = cardStack[Front].picture.HitTest(point);
        return isFront ? Front : Array.FindIndex(cardStack, card => card.picture.HitTest(point));
    }

    void LightCard(int place)
    {
        for (int i = 0; i < cardStack.Length; i++)
            cardStack[i].ShowPressed(i == place);
    }

    IEnumerator TurnCards(int direction)
    {
        livePage = Page.None;
        TPSoundBank.Play(swipeSound);
        this.Steps(CardSteps, 0.05f, Restack(direction));
        yield return StartCoroutine(RefreshRecordCards());
        livePage = Page.Records;
    }

    /// Every card goes on by one place, up for 1 and down for -1; the one pushed out goes round behind. Answers a step
    /// of their way.
    Action Restack(int direction)
    {
        TPButton leaving = cardStack[Front];
        TPButton arriving = cardStack[Front + direction];
        TPButton wrapping = cardStack[Front - direction];
        cardStack[Front] = arriving;
        cardStack[Front - direction] = leaving;
        cardStack[Front + direction] = wrapping;

        return () =>
        {
            MoveCard(arriving.picture, direction * CardStep, 1);
            MoveCard(leaving.picture, direction * CardStep, -1);
            wrapping.picture.MoveBy(0, -2 * direction * CardStep);
        };
    }

    /// A card that comes to the front, by 1, also grows more solid; by -1 it recedes.
    static void MoveCard(GUITexture card, float dy, int toFront)
    {
        card.MoveBy(0, dy);
        card.transform.position += new Vector3(0, 0, toFront * 0.05f);
        card.AddAlpha(toFront * 0.015f);
    }

    IEnumerator RefreshRecordCards()
    {
        cardStack[Front].ShowPressed(true);
        yield return StartCoroutine(recordTable.SlideRows(this, -RowStep));
        yield return new WaitForSeconds(0.34f);
        recordTable.Show(TPRecordTable.Load(FrontMode));
        yield return StartCoroutine(recordTable.SlideRows(this, RowStep));
        yield return new WaitForSeconds(0.29f);
        cardStack[Front].ShowPressed(false);
    }
}

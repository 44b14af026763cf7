/// The shop of the fourth lesson. It takes the lesson's own bonus items and sells one thing in each step.
public class TPPopupWindowB : TPPopupWindow
{
    public TPInGamePage4 lessonPage;

    protected override bool IsAvailable(TPOffer offer)
    {
        return offer == lessonPage.Offer && TPInGamePage4.targetsCollected >= (int)offer && !TPInGamePage4.spawning;
    }

    protected override void Pay(TPOffer offer)
    {
        TPInGamePage4.targetsCollected -= (int)offer;
        TPHud.SetDigit(TPInGamePage4.targetsCollected);
        TPHud.HideMarker();
        lessonPage.StartWave();
    }

    protected override void OnClosed() { }
}

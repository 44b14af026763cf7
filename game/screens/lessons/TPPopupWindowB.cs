/// The shop of the fourth lesson. It takes the lesson's own cogs and sells one thing in each step.
public class TPPopupWindowB : TPPopupWindow
{
    public TPInGamePage4 lessonPage;

    protected override bool IsAvailable(TPOffer offer) => lessonPage.IsOnSale(offer);

    protected override void Pay(TPOffer offer) => lessonPage.Pay();

    protected override void OnClosed() { }
}

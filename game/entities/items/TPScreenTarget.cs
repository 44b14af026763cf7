/// A cog of the tutorial's shop lesson. The one that completes the step's price makes the shop button appear.
public class TPScreenTarget : TPPickup
{
    protected override void OnTouched()
    {
        TPHud.SetDigit(++TPInGamePage4.targetsCollected);
        TPSoundBank.Play(TPSound.Pickup);
        if (TPInGamePage4.targetsCollected == TPInGamePage4.targetsNeeded && !TPInGamePage4.spawning)
            TPHud.OfferShop();
        Collect();
    }
}

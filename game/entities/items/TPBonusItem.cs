/// A cog, the coin of the shop, which defeated creatures drop.
public class TPBonusItem : TPPickup
{
    protected override void OnTouched()
    {
        if (TPGameState.dropCount >= TPGameState.MostBonusItems)
        {
            SayStockIsFull(0.3f);
            return;
        }
        TPHud.SetDigit(++TPGameState.dropCount);
        TPHud.ShowMarker();
        TPSoundBank.Play(TPSound.Pickup);
        Collect();
    }
}

/// A cog, the coin of the shop, which defeated creatures drop.
public class TPBonusItem : TPPickup
{
    /// A vehicle scoops it up even while it stands empty.
    protected override bool CanBeTakenBy(TPTag tag) => tag == TPTag.Player || tag.IsVehicle();

    protected override void OnTouched()
    {
        if (TPGameState.dropCount >= TPGameState.MostCogs)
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

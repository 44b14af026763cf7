/// A flare for the hero's stock.
public class TPItemB : TPPickup
{
    protected override void OnTouched()
    {
        if (TPGameState.itemBCount >= TPGameState.itemBMax)
        {
            Refuse(2.5f);
            return;
        }
        TPGameState.itemBCount++;
        TPHud.ShowItemB();
        TPSoundBank.Play(TPSound.Pickup);
        Collect();
    }
}

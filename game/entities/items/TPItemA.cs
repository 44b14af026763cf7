/// A dome for the hero's stock.
public class TPItemA : TPPickup
{
    protected override void OnTouched()
    {
        if (TPGameState.itemACount >= TPGameState.MostItems)
        {
            Refuse(TPGameState.counterEngaged ? 0.5f : 0.3f);
            return;
        }
        TPGameState.itemACount++;
        TPHud.ShowItemA();
        TPSoundBank.Play(TPSound.Pickup);
        Collect();
    }
}

/// A spare life. The tutorial's first lesson counts every touch of one.
public class TPLifeItem : TPPickup
{
    protected override float FallHeight => 50;

    protected override void OnTouched()
    {
        TPInGamePage1.itemsCollected++;
        if (TPGameState.lives >= TPGameState.MostLives)
        {
            Refuse(0.3f);
            return;
        }
        TPHud.ShowLives(++TPGameState.lives);
        TPSoundBank.Play(TPSound.Life);
        Collect();
    }
}

/// A heart: a spare life.
public class TPLifeItem : TPPickup
{
    protected override float FallHeight => 50;

    protected override void OnTouched()
    {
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

/// A heart: a spare life.
public class TPLifeItem : TPPickup
{
    protected override float FallHeight => 50;

    protected override void OnTouched()
    {
        bool hasRoom = TPGameState.lives < TPGameState.MostLives;
        // A lesson asks for every heart that it lays out.
        if (!hasRoom && !TPInGameMenu.tutorialMode)
        {
            Refuse(0.3f);
            return;
        }
        if (hasRoom)
            TPHud.ShowLives(++TPGameState.lives);
        TPSoundBank.Play(TPSound.Life);
        Collect();
    }
}

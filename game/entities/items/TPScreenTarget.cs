/// A cog of the tutorial's shop lesson, which keeps the count itself.
public class TPScreenTarget : TPPickup
{
    protected override void OnTouched()
    {
        TPSoundBank.Play(TPSound.Pickup);
        Collect();
    }
}

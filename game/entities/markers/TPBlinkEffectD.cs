/// The edge marker of a vehicle that waits to be boarded; it works as an item's does.
public class TPBlinkEffectD : TPBlinkEffectC
{
}

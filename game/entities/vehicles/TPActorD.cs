/// Delivers the walker.
public class TPActorD : TPDropActor
{
}

/// Delivers the skimmer.
public class TPActorB : TPDropActor
{
    protected override void OnLanded() => TPGameState.counterItemA.RecallDriver();
}

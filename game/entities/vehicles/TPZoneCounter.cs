/// The skimmer's inner zone.
public class TPZoneCounter : TPZone
{
    public static int count;

    void Start() => count = 0;

    protected override void OnEntered()
    {
        count++;
        TPStageActor.zoneLevel = TPZoneLevel.Inner;
    }

    protected override void OnLeft()
    {
        if (--count <= 0)
            TPStageActor.zoneLevel = TPZoneCounterB.count > 0 ? TPZoneLevel.Outer : TPZoneLevel.Clear;
    }
}

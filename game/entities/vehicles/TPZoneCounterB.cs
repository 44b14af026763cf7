/// The skimmer's outer zone.
public class TPZoneCounterB : TPZone
{
    public static int count;

    void Start() => count = 0;

    protected override void OnEntered()
    {
        if (count++ >= 0 && TPZoneCounter.count < 1)
            TPStageActor.zoneLevel = TPZoneLevel.Outer;
    }

    protected override void OnLeft()
    {
        if (--count <= 0)
            TPStageActor.zoneLevel = TPZoneLevel.Clear;
    }
}

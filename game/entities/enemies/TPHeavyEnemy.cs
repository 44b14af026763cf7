using VexilEngine;

/// The hive and the hopper: they take several hits, are thrown about by vehicles and blasts, and flee the beam.
public abstract class TPHeavyEnemy : TPRoamingEnemy
{
    /// The contacts that both kinds take alike.
    protected override void OnContact(Collider other)
    {
        switch (other.Tag())
        {
            case TPTag.Shelter:
                StartCode(SlowProgram);
                break;
            case TPTag.Gulper:
                if (TPEnemy2.IsCharging(other))
                    StartCode(LaunchProgram);
                break;
            default:
                base.OnContact(other);
                break;
        }
    }

    protected override void EnterBeam()
    {
        base.EnterBeam();
        fleeing = true;
    }

    protected override void LeaveBeam()
    {
        base.LeaveBeam();
        fleeing = false;
    }
}

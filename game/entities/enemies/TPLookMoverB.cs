using VexilEngine;

/// Brings a warden back to its post.
public class TPLookMoverB : TPGuardMover
{
    protected override Transform Goal => owner.home;
}

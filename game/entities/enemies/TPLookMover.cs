using VexilEngine;

/// Sends a warden after the hero.
public class TPLookMover : TPGuardMover
{
    protected override Transform Goal => TPStageDirector.target;
}

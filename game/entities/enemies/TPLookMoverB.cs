using System.Collections;
using VexilEngine;

/// Brings a warden back to its post.
public class TPLookMoverB : TPGuardMover
{
    /// In seconds.
    const float ReturnTime = 2;

    protected override Transform Goal => owner.home;

    /// Walks for a fixed time only, and halts wherever that has got it.
    public IEnumerator ReturnAndStop()
    {
        enabled = true;
        owner.PlayWalk();
        yield return new WaitForSeconds(ReturnTime);
        if (enabled)
            owner.PlayHalt();
        enabled = false;
    }
}

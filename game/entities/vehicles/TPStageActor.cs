using System.Collections;
using VexilEngine;

/// How near the skimmer's zones have seen danger come.
public enum TPZoneLevel
{
    Clear = 10,
    Outer = 15,
    Inner = 20,
}

/// The skimmer's gun as its animation clips see it: an event named "FireShot" fires one bolt.
public class TPStageActor : TPActor
{
    public static TPZoneLevel zoneLevel = TPZoneLevel.Clear;
    /// The gun is cooling down.
    public static bool busy;

    public AudioClip shotClip;

    public void FireShot()
    {
        TPSoundBank.Play(shotClip);
        TPStageObjects.FireFromGunPoint();
        StartCode(CoolDown);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        zoneLevel = TPZoneLevel.Clear;
    }

    static IEnumerator CoolDown(TPCode code)
    {
        busy = true;
        yield return code.Wait(TPGameState.FollowCooldown);
        busy = false;
    }
}

using System.Collections;
using VexilEngine;

/// The flare. It hops out of the hero's hand and goes off, striking everything in view. He is safe until it is over.
public class TPActorC : TPActor
{
    const float BlastTime = 0.2f;

    public Renderer bodyRenderer;
    public TPParticleToggleD blastBehaviour;

    protected override void OnEnable()
    {
        base.OnEnable();
        TPPlayer.BeginProtection(TPProtection.Flare);
        cachedTransform.Face(TPGameState.padBDirection);
        bodyRenderer.enabled = true;
        StartCode(JumpProgram);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        TPPlayer.EndProtection(TPProtection.Flare);
    }

    IEnumerator JumpProgram(TPCode code)
    {
        Vector3 heading = TPGameState.heroTransform.forward.OnGround();
        yield return code.StartHere();
        yield return code.MoveInArc(heading * 6, 15, 15, 0.15f);

        TPGameState.itemBCount--;
        bodyRenderer.enabled = false;
        TPSoundBank.Play(TPSound.FlareBlast);
        blastBehaviour.PlayAt(cachedTransform.position.OnGround());
        if (TPInGameMenu.tutorialMode)
            TPInGamePage2.DefeatAll();
        else
            TPStageDirector.DefeatAllEnemies();

        yield return code.Wait(BlastTime);
        cachedTransform.position = TPStageObjects.ParkPosition;
        enabled = false;
    }
}

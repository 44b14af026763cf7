using System.Collections;
using VexilEngine;

/// The opening of a new game: the hero's figure drops onto the stage, the pads come alive and two notices say what
/// to do. The level holds the figure above the hero, and the title card enables this script.
public class TPRendererToggle : TPActor
{
    const float DropHeight = 80;
    const float NoticeTime = 2.8f;

    /// Effects for the start of the drop and for the landing.
    public Behaviour startSwitch;
    public Behaviour landedSwitch;
    /// Shown once he has landed.
    public Renderer entryRenderer;

    /// A resumed game has no opening.
    public override void OnInitialize()
    {
        if (!TPGameState.resuming)
            return;
        cachedTransform.localPosition += Vector3.down * DropHeight;
        entryRenderer.SetShown(true);
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        if (!TPGameState.resuming)
            StartCode(EntryProgram);
    }

    IEnumerator EntryProgram(TPCode code)
    {
        startSwitch.SetEnabled(true);
        yield return code.StartHere();
        yield return code.MoveByEaseIn(Vector3.down * DropHeight, 0.5f);
        yield return code.Wait(0.1f);

        entryRenderer.SetShown(true);
        landedSwitch.SetEnabled(true);
        TPPlayer.SetOnFoot(true);
        yield return code.Wait(1);
        TPHud.StartNotice(TPNotice.Opening, NoticeTime);
        yield return code.Wait(5);
        TPHud.StartNotice(TPNotice.Advice, NoticeTime);
        enabled = false;
    }
}

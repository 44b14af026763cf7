using System.Collections;
using VexilEngine;

/// The column of light in which a purchase arrives: it plunges into the ground and is gone.
public class TPRendererToggleB : TPActor
{
    const float StartHeight = 100;
    const float PlungeDepth = 300;

    public Renderer toggleRenderer;

    public void StrikeAbove(Vector3 point)
    {
        transform.position = point.AtHeight(StartHeight);
        this.Restart();
    }

    protected override void OnEnable()
    {
        base.OnEnable();
        toggleRenderer.enabled = true;
        StartCode(SinkProgram);
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        StopAllPrograms();
        toggleRenderer.SetShown(false);
    }

    IEnumerator SinkProgram(TPCode code)
    {
        yield return code.StartHere();
        yield return code.MoveByEaseIn(Vector3.down * PlungeDepth, 0.5f);
        yield return code.Wait(4);
        enabled = false;
    }
}

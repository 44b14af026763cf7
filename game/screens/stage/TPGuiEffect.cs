using System.Collections;
using VexilEngine;

/// The stage's title card. It zooms in, waits for a tap, and flattens away as the hero arrives. A resumed game has
/// none.
public class TPGuiEffect : MonoBehaviour
{
    const float Interval = 0.03f;
    const float SparkleTime = 0.3f;

    public GUITexture card;
    /// Enabled by the tap, for the hero's arrival.
    public Behaviour[] entry;
    public ParticleEmitter sparkleEmitter;
    /// In a resumed game these are switched on in place of the arrival.
    public Behaviour[] resumeObjects;
    public Renderer stageRenderer;

    IEnumerator Start()
    {
        card.enabled = !TPGameState.resuming;
        if (TPGameState.resuming)
        {
            stageRenderer.SetShown(true);
            resumeObjects.SetEnabled(true);
            yield break;
        }

        card.pixelInset = new Rect(240, 160, 0, 0);
        yield return TPWait.EndOfFrame;
        yield return TPWait.EndOfFrame;
        TPMusicPlayer.Play(TPMusicTrack.Stage);
        yield return this.Steps(10, Interval, () => card.Change(-30, -20, 60, 40));
        yield return this.Steps(2, Interval, () => card.Change(30, 20, -60, -40));

        while (!IsTapped())
            yield return null;

        TPHud.Appear();
        entry.SetEnabled(true);
        StartCoroutine(new[] { sparkleEmitter }.EmitFor(SparkleTime));
        yield return this.Steps(5, Interval, () => card.Change(-60, 32, 120, -64));
        card.enabled = false;
    }

    bool IsTapped()
    {
        for (int i = 0; i < Input.touchCount; i++)
        {
            Touch touch = Input.GetTouch(i);
            if (touch.IsLifted() && (card.HitTest(touch.position) || TPMenuKeys.IsEnter(touch)))
                return true;
        }
        return false;
    }
}

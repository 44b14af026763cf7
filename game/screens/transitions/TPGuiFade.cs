using System.Collections;
using VexilEngine;

/// A curtain that fades away when a level starts, and wakes two objects just before it is gone.
public class TPGuiFade : MonoBehaviour
{
    const float Interval = 0.03f;
    const int StepsBeforeWaking = 15;
    const int StepsAfterWaking = 5;

    public GUITexture curtain;
    public Behaviour objectA;
    public Behaviour objectB;
    /// Disabled when the curtain is gone.
    public Behaviour endObject;
    public Color fadeStep = new Color(0, 0, 0, 0.025f);

    IEnumerator Start()
    {
        curtain.color = TPPictures.Plain;
        yield return Fade(StepsBeforeWaking);
        objectB.SetEnabled(true);
        objectA.SetEnabled(true);
        yield return Fade(StepsAfterWaking);
        yield return TPWait.EndOfFrame;
        endObject.SetEnabled(false);
    }

    Coroutine Fade(int steps) => this.Steps(steps, Interval, () => curtain.color -= fadeStep);
}

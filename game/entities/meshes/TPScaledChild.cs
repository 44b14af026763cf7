using System.Collections;
using VexilEngine;

/// A ring that breathes: it grows as it fades and shrinks as it comes back.
public class TPScaledChild : TPAnimatedPlane
{
    public Color baseColour = Color.white;
    public Vector3 scaleStep;

    protected override IEnumerator Animate(TPCode code)
    {
        while (true)
        {
            for (int step = 0; step < 2 * FadeSteps; step++)
            {
                int outward = Mathf.Min(step, 2 * FadeSteps - step);
                ShowFaded(baseColour, outward);
                part.localScale = startScale + scaleStep * outward;
                yield return code.Wait(0.08f);
            }
            yield return code.Wait(0.1f);
        }
    }
}

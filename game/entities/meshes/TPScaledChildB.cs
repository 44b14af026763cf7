using System.Collections;
using VexilEngine;

/// A ripple that spreads and fades, again and again.
public class TPScaledChildB : TPAnimatedPlane
{
    const float GrowthPerStep = 0.02f;

    protected override IEnumerator Animate(TPCode code)
    {
        while (true)
        {
            for (int step = 0; step < FadeSteps; step++)
            {
                ShowFaded(PaleBlue - new Color(0, 0, 0, 0.1f), step);
                part.localScale = startScale * (1 + GrowthPerStep * (step + 1));
                yield return code.Wait(0.06f);
            }
            yield return code.Wait(0.3f);
        }
    }
}

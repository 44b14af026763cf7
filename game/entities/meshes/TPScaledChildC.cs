using System.Collections;
using VexilEngine;

/// A sign that hovers, and sways a few steps one way and then back.
public class TPScaledChildC : TPAnimatedPlane
{
    const int SwaySteps = 4;
    static readonly Vector3 StartPosition = new Vector3(0, 6, 0);

    public Vector3 positionStep;

    protected override IEnumerator Animate(TPCode code)
    {
        part.localPosition = StartPosition;
        part.localScale = startScale;
        ApplyColor(PaleBlue);
        for (Vector3 sway = positionStep;; sway = -sway)
        {
            for (int step = 0; step < SwaySteps; step++)
            {
                part.localPosition += sway;
                yield return code.Wait(0.1f);
            }
            yield return code.Wait(0.8f);
        }
    }
}

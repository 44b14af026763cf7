using System.Collections;
using VexilEngine;

/// The sky: it sets the level's fog and turns slowly for ever.
public class TPFogControl : TPActor
{
    const float QuarterTurnTime = 60;

    public float fogDensity;
    public Color fogColour;

    void Start()
    {
        RenderSettings.fogDensity = fogDensity;
        RenderSettings.fogColor = fogColour;
        StartCode(Spin);
    }

    static IEnumerator Spin(TPCode code)
    {
        while (true)
            yield return code.RotateBy(Vector3.up, -90, QuarterTurnTime);
    }
}

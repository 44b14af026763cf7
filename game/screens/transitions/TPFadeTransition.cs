using System;
using System.Collections;
using VexilEngine;

/// The splash screen: fades one picture in, holds it for a moment or until a touch, and fades on to the front end.
public class TPFadeTransition : MonoBehaviour
{
    const int FadeSteps = 10;
    const float FadeInterval = 0.03f;
    const float HoldTime = 2;

    public GUITexture screenPicture;
    public Color fadeStep = new Color(0, 0, 0, 0.05f);

    IEnumerator Start()
    {
        screenPicture.color = TPPictures.Opacity(0);
        yield return this.Steps(FadeSteps, FadeInterval, () => screenPicture.color += fadeStep);
        screenPicture.color = TPPictures.Plain;

        for (float end = Time.time + HoldTime; Time.time < end && !IsTouched();)
            yield return null;

        yield return this.Steps(FadeSteps, FadeInterval, () => screenPicture.color -= fadeStep);
        TPFrontEndMenu.Open();
    }

    static bool IsTouched() => Array.Exists(Input.touches, touch => !TPMenuKeys.IsCursor(touch));
}

using System.Collections;
using VexilEngine;

/// A spire's indicator, on the skinned renderer of its model. It announces a new spire with an alarm and an icon that
/// slides from the middle of the screen to the edge, where it sends out ripples. In view the spire hums, and turns
/// see-through while it stands in front of the player.
public class TPGuiAnimator : TPViewMarker
{
    const int SlideFrames = 30;
    /// The share of the remaining way that the icon covers in one frame.
    const float SlideShare = 1f / 8;
    const int RippleFrames = 40;
    const float BodyFadeStep = 0.1f;
    static readonly Rect IntroPlace = new Rect(225, 205, 32, 32);
    static readonly Color RippleColor = new Color(0.5f, 0.3f, 0.3f, 0.5f);

    /// The ring that grows out of the icon.
    public GUITexture ripple;
    /// Blinks when the spire rises.
    public GUITexture warning;

    /// The icon has reached the edge, or its slide was cut short.
    bool placed;

    protected override void OnEnable()
    {
        GetComponent<SkinnedMeshRenderer>().updateWhenOffscreen = false;
        marker.pixelInset = IntroPlace;
        placed = TPGameState.resuming;
        if (!placed)
        {
            StartCoroutine(nameof(Intro));
            StartCoroutine(Alarm());
            StartCoroutine(WarningBlink());
        }
        base.OnEnable();
    }

    protected override void OnDisable()
    {
        base.OnDisable();
        ripple.SetEnabled(false);
        warning.SetEnabled(false);
    }

    protected override void OnLeftView()
    {
        if (!placed)
            return;
        StopCoroutine(nameof(LoopSound));
        base.OnLeftView();
        StopRipple();
        StartCoroutine(nameof(Ripple));
    }

    protected override void OnEnteredView()
    {
        placed = true;
        StopCoroutine(nameof(Intro));
        StopRipple();
        StartCoroutine(nameof(LoopSound));
        base.OnEnteredView();
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (TPGameState.playing)
            return;
        ripple.SetEnabled(false);
        warning.SetEnabled(false);
    }

    /// The camera looks along z, so the spire hides the player when he is just behind it.
    static float AlphaAt(float depth)
    {
        if (depth <= 10)
            return 1;
        if (depth <= 50)
            return 0.2f;
        return depth <= 130 ? 0.4f : 0.6f;
    }

    void Update()
    {
        if (!onScreen)
            return;
        Color color = renderer.material.color;
        float wanted = AlphaAt(TPStageDirector.target.position.z - tracked.position.z);
        color.a = Mathf.Clamp(wanted, color.a - BodyFadeStep, color.a + BodyFadeStep);
        renderer.material.color = color;
    }

    void StopRipple()
    {
        StopCoroutine(nameof(Ripple));
        ripple.enabled = false;
    }

    IEnumerator Intro()
    {
        marker.color = TPPictures.Opacity(0);
        marker.enabled = true;
        for (int step = 0; step < 10; step++)
        {
            marker.AddAlpha(0.1f);
            yield return new WaitForSeconds(0.12f);
        }
        yield return new WaitForSeconds(2);
        for (int frame = 0; frame < SlideFrames; frame++)
        {
            Rect inset = marker.pixelInset;
            Vector2 place = EdgePlace;
            marker.MoveTo(Mathf.Lerp(inset.x, place.x, SlideShare), Mathf.Lerp(inset.y, place.y, SlideShare));
            yield return TPWait.EndOfFrame;
        }
        marker.enabled = false;
        placed = true;
        OnLeftView();
    }

    static IEnumerator Alarm()
    {
        for (int call = 0; call < 3; call++)
        {
            TPSoundBank.Play(TPSound.AlarmHigh);
            yield return new WaitForSeconds(1);
            TPSoundBank.Play(TPSound.AlarmLow);
            yield return new WaitForSeconds(0.5f);
        }
    }

    IEnumerator WarningBlink()
    {
        const int Blinks = 3;
        const int StepsEachWay = 5;

        warning.color = TPPictures.Opacity(0);
        warning.enabled = true;
        for (int step = 0; step < Blinks * 2 * StepsEachWay; step++)
        {
            warning.AddAlpha(step / StepsEachWay % 2 == 0 ? 0.1f : -0.1f);
            yield return new WaitForSeconds(0.14f);
        }
        warning.enabled = false;
    }

    IEnumerator Ripple()
    {
        while (true)
        {
            yield return TPWait.EndOfFrame;
            ripple.pixelInset = marker.pixelInset;
            ripple.color = RippleColor;
            ripple.enabled = Shown;
            for (int frame = 0; frame < RippleFrames; frame++)
            {
                ripple.Grow(5);
                ripple.AddAlpha(-0.012f);
                yield return TPWait.EndOfFrame;
            }
            ripple.enabled = false;
            yield return new WaitForSeconds(1.5f);
        }
    }

    IEnumerator LoopSound()
    {
        while (true)
        {
            TPSoundBank.Play(TPSound.SpireHum);
            yield return new WaitForSeconds(TPSoundBank.Clip(TPSound.SpireHum).length);
        }
    }
}

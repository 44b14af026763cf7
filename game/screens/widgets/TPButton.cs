using System;
using System.Collections;
using VexilEngine;

/// A picture that can be touched, with the look it takes while it is held.
[Serializable]
public class TPButton
{
    public GUITexture picture;
    /// Both are left out for a button that looks the same when held.
    public Texture2D normal;
    public Texture2D pressed;

    public static implicit operator TPButton(GUITexture picture) => new TPButton { picture = picture };

    /// Only the rectangle counts: a picture that is switched off is hit too.
    public bool IsUnder(Touch touch) => picture.HitTest(touch.position);

    public void ShowPressed(bool held)
    {
        if (pressed != null)
            picture.texture = held ? pressed : normal;
    }

    /// Shows the pressed look for some seconds of real time, so that even the quickest tap is seen.
    public IEnumerator Flash(float seconds)
    {
        ShowPressed(true);
        for (IEnumerator wait = TPScreenMotion.RealSeconds(seconds); wait.MoveNext();)
            yield return null;
        ShowPressed(false);
    }
}

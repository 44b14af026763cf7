using VexilEngine;

/// Small changes to screen pictures. Places and sizes are in pixels, from the lower left.
public static class TPPictures
{
    /// A picture's colour is doubled when it is drawn, so this one shows it unchanged.
    public static readonly Color Plain = Opacity(0.5f);

    /// Leaves the picture's own colours; an alpha of 0.5 is opaque.
    public static Color Opacity(float alpha) => new Color(0.5f, 0.5f, 0.5f, alpha);

    public static void AddAlpha(this GUITexture picture, float step) => picture.color += new Color(0, 0, 0, step);

    public static void MoveTo(this GUITexture picture, float x, float y)
    {
        Rect inset = picture.pixelInset;
        picture.pixelInset = new Rect(x, y, inset.width, inset.height);
    }

    public static void SetWidth(this GUITexture picture, float width)
    {
        Rect inset = picture.pixelInset;
        picture.pixelInset = new Rect(inset.x, inset.y, width, inset.height);
    }

    public static bool IsSeenAt(this GUITexture picture, Vector2 point) => picture.enabled && picture.HitTest(point);

    /// Whether a part of its rectangle lies there.
    public static bool IsOnScreen(this GUITexture picture)
    {
        Vector2 centre = picture.Centre();
        Rect inset = picture.pixelInset;
        return Mathf.Abs(centre.x - Screen.width / 2) < (Screen.width + inset.width) / 2 &&
               Mathf.Abs(centre.y - Screen.height / 2) < (Screen.height + inset.height) / 2;
    }

    /// On the screen.
    public static Vector2 Centre(this GUITexture picture)
    {
        Rect inset = picture.pixelInset;
        Vector3 anchor = picture.transform.position;
        return new Vector2(anchor.x * Screen.width + inset.x + inset.width / 2,
                           anchor.y * Screen.height + inset.y + inset.height / 2);
    }

    /// Moves every edge outward; a negative margin shrinks the picture.
    public static void Grow(this GUITexture picture, float margin)
    {
        Rect inset = picture.pixelInset;
        picture.pixelInset = new Rect(inset.x - margin, inset.y - margin, inset.width + 2 * margin,
                                      inset.height + 2 * margin);
    }

    /// Moves a group of pictures sideways, in screen widths: at 0 it is in place, at 1 or -1 out of sight.
    public static void SlideTo(this Transform group, float x)
    {
        if (group != null)
            group.position = new Vector3(x, group.position.y, group.position.z);
    }
}

using VexilEngine;

/// A screen picture with a normal and a pressed look, for a script that does its own touch handling.
public class TPGuiSprite : TPGuiImage
{
    public Texture2D normal;
    public Texture2D pressed;

    /// In screen pixels, as it was last computed.
    Rect screenRect;

    public Rect ComputeScreenRect()
    {
        Vector3 position = transform.position;
        screenRect = guiTexture.pixelInset;
        screenRect.x += position.x * Screen.width;
        screenRect.y += position.y * Screen.height;
        return screenRect;
    }

    public bool Contains(Vector2 point) => screenRect.Contains(point);

    public void Show() => SetActive(true);

    public void Hide()
    {
        SetNormal();
        SetActive(false);
    }

    public void SetNormal() => ShowPicture(normal);

    public void UpdatePressed(Vector2 point) => ShowPicture(gameObject.active && Contains(point) ? pressed : normal);

    protected override void Start()
    {
        SetNormal();
        Fit();
        ComputeScreenRect();
        OnInitialize();
    }

    void ShowPicture(Texture2D picture)
    {
        if (guiTexture.texture != picture)
            guiTexture.texture = picture;
    }
}

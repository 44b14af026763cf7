using VexilEngine;

/// A mark on the ground that can be touched: it keeps a screen rectangle over the place where it is seen.
public class TPScreenMarker : TPMeshPlane
{
    /// In pixels.
    public Rect screenRect;
    /// From its place on the screen to the rectangle's lower left corner.
    public Vector2 screenOffset;

    public Rect GetRect() => screenRect;

    public bool Contains(Vector2 point) => screenRect.Contains(point);

    public bool HitTest(Vector2 point) => gameObject.active && Contains(point);

    public void Show() => SetActive(true);

    public void Hide() => SetActive(false);

    public void SetHitArea(float offsetX, float offsetY, float width, float height)
    {
        screenOffset = new Vector2(offsetX, offsetY);
        screenRect.width = width;
        screenRect.height = height;
        UpdateRect();
    }

    public void UpdateRect()
    {
        if (Camera.main == null)
            return;
        Vector3 point = Camera.main.WorldToScreenPoint(transform.position);
        screenRect.x = point.x + screenOffset.x;
        screenRect.y = point.y + screenOffset.y;
    }

    void Update()
    {
        UpdateRect();
        OnRefresh();
    }
}

using VexilEngine;

/// The arrow keys, Enter and the mouse's cursor in menus, and the light on the button that Enter presses. The keys tap
/// spots below the screen, and whenever the cursor moves, a finger follows it in a copy of the screen beside it.
public class TPMenuKeys : MonoBehaviour
{
    /// How many pixels of the Enter key lie on the button beside it.
    const float KeyOverlap = 4;
    /// How much lighter a lit button is, and the share of that which shows.
    const float Brightness = 0.9f;
    const float Cover = 0.55f;
    /// Above the button, and below what else lies on it.
    const float Lift = 0.01f;

    static TPMenuKeys instance;

    public GUITexture up;
    public GUITexture left;
    public GUITexture down;
    public GUITexture right;
    public GUITexture enter;
    public GUITexture cursorArea;
    /// Lies over the button that is lit.
    public GUITexture shine;
    /// The picture of the Enter key.
    public GUITexture enterKey;

    int litFrame;

    public static bool IsEnter(Touch touch) => instance.enter.HitTest(touch.position);

    /// The finger that follows the cursor, which presses nothing.
    public static bool IsCursor(Touch touch) => instance.cursorArea.HitTest(touch.position);

    /// One pixel in the direction of an arrow key that has just been pressed, or nothing.
    public static Vector2 StepOf(Touch touch)
    {
        if (touch.phase != TouchPhase.Began)
            return Vector2.zero;
        Vector2 point = touch.position;
        float x = (instance.right.HitTest(point) ? 1 : 0) - (instance.left.HitTest(point) ? 1 : 0);
        return new Vector2(x, (instance.up.HitTest(point) ? 1 : 0) - (instance.down.HitTest(point) ? 1 : 0));
    }

    /// The point of the screen to which the cursor has moved.
    public static Vector2? CursorOf(Touch touch)
    {
        bool hasMoved = !touch.IsLifted() && IsCursor(touch);
        return hasMoved ? touch.position - new Vector2(instance.cursorArea.pixelInset.x, 0) : (Vector2?)null;
    }

    /// Lights a button for this frame.
    public static void Light(GUITexture button)
    {
        instance.litFrame = Time.frameCount;
        instance.Place(instance.shine, button, button.pixelInset);
        instance.shine.texture = button.texture;
        instance.shine.color = new Color(Brightness, Brightness, Brightness, Cover * button.color.a);

        // Left of the button, or right of one at the edge of the screen.
        Rect key = instance.enterKey.pixelInset;
        Rect rect = button.pixelInset;
        float x = rect.x + KeyOverlap - key.width;
        if (x < 0)
            x = rect.xMax - KeyOverlap;
        float y = Mathf.Max(rect.y + (rect.height - key.height) / 2, 0);
        instance.Place(instance.enterKey, button, new Rect(x, y, key.width, key.height));
        instance.enterKey.color = TPPictures.Opacity(button.color.a);
    }

    void Awake() => instance = this;

    void LateUpdate() => shine.enabled = enterKey.enabled = litFrame == Time.frameCount;

    void Place(GUITexture picture, GUITexture button, Rect rect)
    {
        picture.transform.position = button.transform.position + new Vector3(0, 0, picture == shine ? Lift : 2 * Lift);
        picture.pixelInset = rect;
    }
}

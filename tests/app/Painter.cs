using VexilEngine;

/// <summary>Measures its canvas before it awakens, and then turns the screen upright.</summary>
public class Painter : MonoBehaviour
{
    private readonly Rect canvas = new Rect(0, 0, Screen.width, Screen.height);

    private void OnEnable()
    {
        PlayerPrefs.SetString("canvas", $"{canvas.width} x {canvas.height}");
        iPhoneSettings.screenOrientation = ScreenOrientation.Portrait;
    }
}

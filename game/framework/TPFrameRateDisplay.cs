using System.Globalization;
using VexilEngine;

/// Writes the frame rate, measured over a window of real time, into the screen text of its object.
public class TPFrameRateDisplay : MonoBehaviour
{
    /// The first windows include loading and say little.
    const int WindowsToSettle = 3;

    /// The length of one window, in seconds.
    public float interval = 1;

    float elapsed;
    int frames;
    float fps = 15;
    float lastRealtime;
    int refreshCount;

    public float GetFrameRate() => fps;

    public bool IsSettled() => refreshCount >= WindowsToSettle;

    void Start() => lastRealtime = Time.realtimeSinceStartup;

    void Update()
    {
        float now = Time.realtimeSinceStartup;
        elapsed += now - lastRealtime;
        lastRealtime = now;
        frames++;
        if (elapsed < interval)
            return;

        fps = frames / elapsed;
        guiText.text = string.Format(CultureInfo.InvariantCulture, "FPS {0:F1}  time {1:F1}  frame {2:F4}", fps, now,
                                     Time.deltaTime);
        elapsed = 0;
        frames = 0;
        refreshCount++;
    }
}

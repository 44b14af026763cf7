using VexilEngine;

/// Shows a line of text while the level that the device settings name is loaded.
public class TPLoadingScreen : MonoBehaviour
{
    void Start()
    {
        guiText.text = "Loading...";
        Application.LoadLevel(TPDeviceSettings.loadLevelName);
    }
}

using VexilEngine;

public class Menu : MonoBehaviour
{
    public GUIStyle title;

    private bool isOpen;

    private void OnGUI()
    {
        if (isOpen)
        {
            GUI.Label(new Rect(0, 60, Screen.width, 50), "Paused", title);
            if (GUI.Button(new Rect(180, 140, 120, 30), "Go on")) isOpen = false;
            if (GUI.Button(new Rect(180, 180, 120, 30), "Quit")) Application.Quit();
        }
        else if (GUI.Button(new Rect(410, 10, 60, 24), "Pause")) isOpen = true;
        Time.timeScale = isOpen ? 0 : 1;
    }
}

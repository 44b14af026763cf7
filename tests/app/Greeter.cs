using VexilEngine;

/// <summary>Talks to the social service as soon as the game begins.</summary>
public class Greeter : MonoBehaviour
{
    private void Awake()
    {
        Parlane.AllowNotifications = false;
        Parlane.UnlockAchievement(77);
        PlayerPrefs.SetString("greeting", Parlane.LocalUserName());
    }

    private void Start()
    {
        Parlane.OnUserLoggedIn += id => PlayerPrefs.SetString("logged in", id);
        PlayerPrefs.SetString("greeting", $"{PlayerPrefs.GetString("greeting")} {Parlane.IsOnline()}");
    }
}

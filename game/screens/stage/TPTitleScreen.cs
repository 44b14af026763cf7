using System.Collections;
using VexilEngine;

/// The two buttons that end a game: back to the front end, or another round. It is enabled when the game is over.
public class TPTitleScreen : MonoBehaviour
{
    // In seconds.
    const float PressedTime = 0.13f;
    /// A thumb that is still firing as the game ends must not press the button that comes up under it.
    const float ListeningDelay = 0.8f;

    /// Holds the screen's pictures; it waits one screen height up.
    public Transform root;
    public TPButton frontEndButton;
    public TPButton stageButton;

    readonly TPButtonSet buttons = new TPButtonSet();
    bool leaving;
    float shownAt;

    void Awake()
    {
        root.position = Vector3.up;
        buttons.Add(stageButton, () => StartCoroutine(Leave(stageButton)), () => !leaving);
        buttons.Add(frontEndButton, () => StartCoroutine(Leave(frontEndButton)), () => !leaving);
    }

    void OnEnable()
    {
        frontEndButton.picture.enabled = stageButton.picture.enabled = true;
        root.position = Vector3.zero;
        shownAt = Time.time;
    }

    void Update()
    {
        if (Time.time > shownAt + ListeningDelay)
            buttons.HandleTouches();
    }

    IEnumerator Leave(TPButton button)
    {
        leaving = true;
        yield return StartCoroutine(button.Flash(PressedTime));
        TPGameState.resuming = false;
        TPGameState.ClearSavedGame();
        if (button == frontEndButton)
            TPFrontEndMenu.Open();
        else
            Application.LoadLevel(TPLevels.Stage);
    }
}

using System.Collections;
using VexilEngine;

/// The base of tests that find their way through the menus by touch.
public abstract class MenuTest : StageTest
{
    /// Longer than any page takes to come.
    const float PageTime = 2.4f;

    protected static TPFrontEndMenu Menu => Find<TPFrontEndMenu>();

    protected Coroutine Level(string name) => Until(() => Application.loadedLevelName == name, 5, name + " is loaded");

    protected Coroutine MainPage() => StartCoroutine(AwaitMainPage());

    protected Coroutine OpenTutorial()
    {
        TPGameState.resuming = false;
        TPInGameMenu.SetTutorialMode();
        Application.LoadLevel(TPLevels.Tutorial);
        return Frames(5);
    }

    /// Taps a button and waits for the page it leads to, which is photographed if it has a name.
    protected Coroutine Choose(TPButton button, string page = null) => StartCoroutine(TapAndWait(button, page));

    IEnumerator AwaitMainPage()
    {
        yield return Level(TPLevels.FrontEnd);
        yield return Seconds(1.6f);
    }

    IEnumerator TapAndWait(TPButton button, string page)
    {
        string level = Application.loadedLevelName;
        yield return Tap(button.picture);
        for (float time = 0; time < PageTime && Application.loadedLevelName == level; time += FrameTime)
            yield return null;
        if (page != null)
            Photograph(page);
        yield return Frames(2);
    }
}

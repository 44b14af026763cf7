using System;
using System.Collections;
using System.Threading;
using VexilEngine;

/// <summary>Writes what a script sees into preferences, where the native tests read it.</summary>
public class Witness : MonoBehaviour
{
    private void Awake()
    {
        Parlane.OnChallengeStarted += OnChallengeStarted;
        Parlane.OnHighScoresDownloaded += OnHighScores;
    }

    private void OnDestroy()
    {
        Parlane.OnChallengeStarted -= OnChallengeStarted;
        Parlane.OnHighScoresDownloaded -= OnHighScores;
        PlayerPrefs.SetString("last words", PlayerPrefs.GetString("last words") + "bye");
    }

    private void Update()
    {
        string touches = "";
        foreach (Touch touch in Input.touches)
        {
            touches += $"{touch.phase} {touch.position.x:0},{touch.position.y:0} x{touch.tapCount};";
            if (touch.phase == TouchPhase.Moved)
                PlayerPrefs.SetString("drag", $"{touch.deltaPosition.x:0},{touch.deltaPosition.y:0}");
        }
        PlayerPrefs.SetString("touches", touches);
        PlayerPrefs.SetInt("frames", PlayerPrefs.GetInt("frames") + 1);
    }

    private void OnApplicationQuit() => PlayerPrefs.SetString("last words", "good");

    private void OnHighScores(string rows, string leaderboardId) => PlayerPrefs.SetString("rows", rows);

    private void OnChallengeStarted(Parlane.ChallengeDefinition definition)
    {
        PlayerPrefs.SetString("challenge", $"{definition.title} {definition.challengeId} {definition.multiAttempt}");
        Parlane.GetChallengeDataToPlayerPrefs("score to beat");
    }

    private IEnumerator AskTwice()
    {
        iPhoneKeyboard name = iPhoneKeyboard.Open("Ann", iPhoneKeyboardType.Default, false, false, false);
        iPhoneKeyboard password = iPhoneKeyboard.Open("", iPhoneKeyboardType.Default, false, false, true);
        while (!password.done)
            yield return null;
        PlayerPrefs.SetString("typed", $"{name.text} {name.done} {password.text}");
    }

    private IEnumerator Await(WWW download)
    {
        yield return download;
        PlayerPrefs.SetInt("downloads", PlayerPrefs.GetInt("downloads") + 1);
    }

    private void StopWaiting() => StopAllCoroutines();
    private void Describe(object argument) => PlayerPrefs.SetString("argument", ToText(argument));
    private void Quit() => Application.Quit();
    private void CancelQuit() => Application.CancelQuit();

    private void ShowScoresAndRunOn()
    {
        PlayerPrefs.SetString("PLCommand", "LaunchDashboard|0");
        Application.runInBackground = true;
    }

    private void Exit()
    {
        new Thread(() => Thread.Sleep(Timeout.Infinite)).Start();
        PlayerPrefs.SetString("before exit", "yes");
        Environment.Exit(3);
        PlayerPrefs.SetString("after exit", "yes");
    }

    private static string ToText(object value)
    {
        if (!(value is object[] elements))
            return value == null ? "null" : value.GetType().Name;
        return "[" + string.Join(" ", Array.ConvertAll(elements, ToText)) + "]";
    }
}

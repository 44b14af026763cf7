using System;
using VexilEngine;

/// <summary>Fails when the game pauses or quits, and keeps what it hears of that for as long as it lives.</summary>
public class BlackBox : MonoBehaviour
{
    private void Awake() => Application.RegisterLogCallback(Keep);
    private void OnApplicationPause(bool paused) => throw new Exception("pause");
    private void OnApplicationQuit() => throw new Exception("quit");

    private void Keep(string message, string trace, LogType type) =>
        PlayerPrefs.SetString("black box", $"{PlayerPrefs.GetString("black box")}{name}: {message};");
}

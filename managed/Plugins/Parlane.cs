using System;
using System.Globalization;
using VexilEngine;

/// <summary>
/// The social-gaming service as scripts see it: leaderboards, achievements, challenges and cloud storage.
/// </summary>
/// <remarks>
/// Each request is a line of text that is written to the preference store; the application runs it during the write.
/// An immediate answer comes back through the store, a later one as an event or a callback.
/// </remarks>
public partial class Parlane
{
    private const string CommandKey = "PLCommand";
    private const string ResultKey = "PLResult";
    private const string AllowNotificationsKey = "PLAllowNotifications";
    private const string Separator = "|";

    /// <summary>Whether the service may show its notices over the game.</summary>
    public static bool AllowNotifications
    {
        get => PlayerPrefs.GetInt(AllowNotificationsKey) == 1;
        set => PlayerPrefs.SetInt(AllowNotificationsKey, value ? 1 : 0);
    }

    /// <summary>The number of challenges that were waiting when the game started.</summary>
    public static int BootedWithUnviewedChallenges => PlayerPrefs.GetInt("PLBootedWithUnviewedChallenges");

    public static void SendCommand(string command)
    {
        if (Application.isEditor)
            Debug.Log("Parlane command: " + command);
        else
            PlayerPrefs.SetString(CommandKey, command);
    }

    public static bool HasResult() => PlayerPrefs.HasKey(ResultKey);
    public static bool GetResultBool() => GetResultInt() == 1;
    public static int GetResultInt() => PlayerPrefs.GetInt(ResultKey);
    public static float GetResultFloat() => PlayerPrefs.GetFloat(ResultKey);
    public static string GetResultString() => PlayerPrefs.GetString(ResultKey);

    private static void Send(params object[] parts)
    {
        string command = FormatCommand(parts);
        if (command != null)
            SendCommand(command);
    }

    /// <summary>Sends a command whose answer goes to `callback`. Only one of each kind can be under way.</summary>
    private static void Request<T>(ref T pending, T callback, params object[] parts) where T : class
    {
        if (callback == null || pending != null)
        {
            string reason = callback == null ? "it needs a callback" : "an earlier one is still under way";
            Debug.LogError($"Parlane: {parts[0]} was not sent because {reason}.");
            return;
        }

        string command = FormatCommand(parts);
        if (command == null)
            return;
        pending = callback;
        SendCommand(command);
    }

    /// <summary>Null if an argument holds the separator, which the format has no way to escape.</summary>
    private static string FormatCommand(object[] parts)
    {
        var texts = new string[parts.Length];
        for (int i = 0; i < parts.Length; i++)
        {
            texts[i] = ToText(parts[i]);
            if (texts[i].Contains(Separator))
            {
                Debug.LogError($"Parlane: {parts[0]} was not sent because argument {i} holds \"{Separator}\".");
                return null;
            }
        }
        return string.Join(Separator, texts);
    }

    private static string ToText(object value) => Convert.ToString(value, CultureInfo.InvariantCulture);

    private static object[] WithKeys(string[] keys, params object[] parts)
    {
        var all = new object[parts.Length + (keys?.Length ?? 0)];
        parts.CopyTo(all, 0);
        keys?.CopyTo(all, parts.Length);
        return all;
    }
}

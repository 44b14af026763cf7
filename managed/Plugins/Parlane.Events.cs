using System.Globalization;
using System.Runtime.InteropServices;
using VexilEngine;

// What the service tells scripts. The application calls the `Trigger` methods by name, on the main thread.
public partial class Parlane
{
    [StructLayout(LayoutKind.Sequential)]
    public struct ChallengeDefinition
    {
        public string title;
        public long challengeId;
        public string iconUrl;
        public bool multiAttempt;
    }

    public enum eNotificationCategory { HighScore = 0, Achievement = 1, Challenge = 2, Social = 3 }
    public enum eNotificationType { Success = 0, Error = 1 }

    public delegate void NotificationHandler(string text, eNotificationCategory category, eNotificationType type);
    public delegate void ResultHandler(bool success);
    public delegate void ChallengeStartedHandler(ChallengeDefinition definition);
    public delegate void GeneralHandler();
    public delegate void UserHandler(string userId);
    /// <summary>`rows` holds "name,score:" for each entry.</summary>
    public delegate void HighScoresHandler(string rows, string leaderboardId);
    public delegate void HighScoresFailedHandler(bool success);

    public delegate void FollowingResultCallback(bool success, bool isFollowing);
    public delegate void ChallengeDefinitionCallback(bool success, ChallengeDefinition definition);
    public delegate void CloudBlobCallback(bool success);

    /// <summary>Raised whether or not the service was allowed to show the notice.</summary>
    public static event NotificationHandler OnNotification;
    public static event ResultHandler OnHighScoreSubmitted;
    public static event ResultHandler OnAchievementSubmitted;
    public static event ChallengeStartedHandler OnChallengeStarted;
    public static event GeneralHandler OnChallengeRestarted;
    public static event GeneralHandler OnGeneralEvent1;
    public static event GeneralHandler OnCompletedChallengeScreenClosed;
    public static event GeneralHandler OnSendChallengeScreenClosed;
    public static event GeneralHandler OnChallengesSent;
    public static event ResultHandler OnChallengeResultSubmitted;
    public static event ResultHandler OnBlobUploaded;
    public static event UserHandler OnUserLoggedIn;
    public static event UserHandler OnUserLoggedOut;
    public static event HighScoresHandler OnHighScoresDownloaded;
    public static event HighScoresFailedHandler OnHighScoresDownloadFailed;

    private static FollowingResultCallback pendingFollowing;
    private static ChallengeDefinitionCallback pendingDefinition;
    private static CloudBlobCallback pendingDownload;

    /// <summary>Gives up waiting for the requests under way, so that new ones can be made.</summary>
    public static void ResetPendingCallbacks()
    {
        pendingFollowing = null;
        pendingDefinition = null;
        pendingDownload = null;
    }

    public static void TriggerGeneralEvent(int type) =>
        Choose(type, OnChallengeRestarted, OnGeneralEvent1, OnCompletedChallengeScreenClosed,
            OnSendChallengeScreenClosed, OnChallengesSent)?.Invoke();

    public static void TriggerDeferredResultEvent(int type, bool success) =>
        Choose(type, OnHighScoreSubmitted, OnAchievementSubmitted, OnChallengeResultSubmitted, OnBlobUploaded)
            ?.Invoke(success);

    public static void TriggerUserLogInEvent(int type, string userId) =>
        Choose(type, OnUserLoggedIn, OnUserLoggedOut)?.Invoke(userId);

    public static void TriggerNotificationEvent(string text, int category, int type) =>
        OnNotification?.Invoke(text, (eNotificationCategory)category, (eNotificationType)type);

    public static void TriggerStartedChallengeEvent(string title, long challengeId, string text, bool multiAttempt) =>
        OnChallengeStarted?.Invoke(new ChallengeDefinition
        {
            title = title,
            challengeId = challengeId,
            iconUrl = text,
            multiAttempt = multiAttempt,
        });

    public static void TriggerDeferredHighscoreResultEvent(string rows, string leaderboardId) =>
        OnHighScoresDownloaded?.Invoke(rows, leaderboardId);

    public static void TriggerHighScoreDownloadFailed(bool value) => OnHighScoresDownloadFailed?.Invoke(value);

    public static void TriggerFollowingResultCallback(bool success, bool isFollowing) =>
        Take(ref pendingFollowing)?.Invoke(success, isFollowing);

    public static void TriggerChallengeDefinitionResultCallback(bool success) =>
        Take(ref pendingDefinition)?.Invoke(success, ReadStoredDefinition());

    public static void TriggerDownloadCloudBlobResultCallback(bool success) =>
        Take(ref pendingDownload)?.Invoke(success);

    private static ChallengeDefinition ReadStoredDefinition()
    {
        const string Prefix = "PLChallengeDefinition_";
        long.TryParse(
            PlayerPrefs.GetString(Prefix + "challengeId"), NumberStyles.Integer, CultureInfo.InvariantCulture,
            out long id);
        return new ChallengeDefinition
        {
            title = PlayerPrefs.GetString(Prefix + "title"),
            challengeId = id,
            iconUrl = PlayerPrefs.GetString(Prefix + "iconUrl"),
            multiAttempt = PlayerPrefs.GetInt(Prefix + "multiAttempt") == 1,
        };
    }

    private static T Choose<T>(int index, params T[] choices) where T : class =>
        index >= 0 && index < choices.Length ? choices[index] : null;

    /// <summary>Frees the slot before the callback runs, so that one that throws cannot block it for good.</summary>
    private static T Take<T>(ref T pending) where T : class
    {
        T callback = pending;
        pending = null;
        return callback;
    }
}

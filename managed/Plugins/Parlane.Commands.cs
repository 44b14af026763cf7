// What scripts can ask of the service. An identifier may be given as text or as a number; a file name names a file in
// the documents folder; `keys` name preferences.
public partial class Parlane
{
    // The user.

    public static bool IsOnline() => Ask("IsOnline");
    public static bool HasUserApprovedParlane() => Ask("HasUserApprovedParlane");
    public static string LocalUserID() => AskText("LocalUserID");
    public static string LocalUserName() => AskText("LocalUserName");

    public static void PresentUserParlaneApprovalModal() => Send("PresentUserParlaneApprovalModal");

    public static void IsLocalUserFollowingAnyone(FollowingResultCallback callback) =>
        Request(ref pendingFollowing, callback, "IsLocalUserFollowingAnyone");

    public static void SendSocialNotification(string text, string imageName = "") =>
        Send("SendSocialNotification", text, imageName);

    // The dashboard. The game is paused while it shows.

    /// <summary>Page 1 is leaderboards, 2 achievements, 3 challenges, 4 to 7 are about other users.</summary>
    public static void LaunchDashboard(int page) => Send("LaunchDashboard", page);

    public static void LaunchDashboard() => LaunchDashboard(0);

    public static void LaunchDashboardWithLeaderboardID(string leaderboardId) =>
        Send("LaunchDashboardWithLeaderboardID", leaderboardId);

    public static void LaunchDashboardWithLeaderboardID(long leaderboardId) =>
        LaunchDashboardWithLeaderboardID(ToText(leaderboardId));

    public static void SetDashboardOrientation(int orientation) => Send("SetDashboardOrientation", orientation);

    // Scores and achievements.

    public static void SubmitHighScore(long score, string displayText, string leaderboardId, bool silently = false) =>
        Send("SubmitHighScore", score, displayText, leaderboardId, silently);

    public static void SubmitHighScore(long score, string displayText, long leaderboardId, bool silently = false) =>
        SubmitHighScore(score, displayText, ToText(leaderboardId), silently);

    public static void SubmitHighScore(long score, string leaderboardId) =>
        SubmitHighScore(score, ToText(score), leaderboardId);

    public static void SubmitHighScore(long score, long leaderboardId) => SubmitHighScore(score, ToText(leaderboardId));

    /// <summary>
    /// Pages count from 1. The answer comes through `OnHighScoresDownloaded`; for a page without scores there is none.
    /// </summary>
    public static void GetHighScoreForLeaderboardIDAndPageNumber(string leaderboardId, int page, bool silently) =>
        Send("GetHighScoreForLeaderboardIDAndPageNumber", leaderboardId, page, silently);

    public static void UnlockAchievement(string achievementId) => Send("UnlockAchievement", achievementId);
    public static void UnlockAchievement(long achievementId) => UnlockAchievement(ToText(achievementId));

    // Challenges.

    public static void GetChallengeDefinition(string challengeDefinitionId, ChallengeDefinitionCallback callback) =>
        Request(ref pendingDefinition, callback, "GetChallengeDefinition", challengeDefinitionId);

    public static void GetChallengeDefinition(long challengeDefinitionId, ChallengeDefinitionCallback callback) =>
        GetChallengeDefinition(ToText(challengeDefinitionId), callback);

    public static void DisplaySendChallengeModalWithPlayerPrefs(
        string challengeDefinitionId, string challengeText, params string[] keys) =>
        Send(WithKeys(keys, "DisplaySendChallengeModalWithPlayerPrefs", challengeDefinitionId, challengeText));

    public static void DisplaySendChallengeModalWithPlayerPrefs(
        long challengeDefinitionId, string challengeText, params string[] keys) =>
        DisplaySendChallengeModalWithPlayerPrefs(ToText(challengeDefinitionId), challengeText, keys);

    public static void DisplaySendChallengeModalWithFile(
        string challengeDefinitionId, string challengeText, string fileName) =>
        Send("DisplaySendChallengeModalWithFile", challengeDefinitionId, challengeText, fileName);

    public static void DisplaySendChallengeModalWithFile(
        long challengeDefinitionId, string challengeText, string fileName) =>
        DisplaySendChallengeModalWithFile(ToText(challengeDefinitionId), challengeText, fileName);

    /// <summary>Stores the values that came with the challenge that was started last.</summary>
    public static void GetChallengeDataToPlayerPrefs(params string[] keys) =>
        Send(WithKeys(keys, "GetChallengeDataToPlayerPrefs"));

    public static void GetChallengeDataToFile(string fileName) => Send("GetChallengeDataToFile", fileName);

    public static void SubmitChallengeResult(int result, string resultDescription) =>
        Send("SubmitChallengeResult", result, resultDescription);

    public static void DisplayChallengeCompletedModalWithPlayerPrefs(
        int result, string resultDescription, string reChallengeDescription, params string[] keys) =>
        Send(WithKeys(
            keys, "DisplayChallengeCompletedModalWithPlayerPrefs", result, resultDescription, reChallengeDescription));

    public static void DisplayChallengeCompletedModalWithFile(
        int result, string resultDescription, string reChallengeDescription, string fileName) =>
        Send("DisplayChallengeCompletedModalWithFile", result, resultDescription, reChallengeDescription, fileName);

    // Cloud storage.

    public static void UploadBlobFromPlayerPrefs(string blobKey, params string[] keys) =>
        Send(WithKeys(keys, "UploadBlobFromPlayerPrefs", blobKey));

    public static void UploadBlobFromFile(string blobKey, string fileName) =>
        Send("UploadBlobFromFile", blobKey, fileName);

    public static void DownloadBlobToPlayerPrefs(string blobKey, string[] keys, CloudBlobCallback callback) =>
        Request(ref pendingDownload, callback, WithKeys(keys, "DownloadBlobToPlayerPrefs", blobKey));

    public static void DownloadBlobToFile(string blobKey, string fileName, CloudBlobCallback callback) =>
        Request(ref pendingDownload, callback, "DownloadBlobToFile", blobKey, fileName);

    private static bool Ask(string question)
    {
        SendCommand(question);
        return GetResultBool();
    }

    private static string AskText(string question)
    {
        SendCommand(question);
        return GetResultString();
    }
}

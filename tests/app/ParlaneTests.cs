using System.Collections;
using VexilEngine;

public class ParlaneTests : ScriptTest
{
    private void Awake()
    {
        Parlane.ResetPendingCallbacks();
        Parlane.OnHighScoreSubmitted += NoteSuccess;
        Parlane.OnAchievementSubmitted += NoteSuccess;
        Parlane.OnBlobUploaded += NoteSuccess;
        Parlane.OnHighScoresDownloaded += NoteRows;
        Parlane.OnHighScoresDownloadFailed += NoteSuccess;
    }

    private void OnDestroy()
    {
        Parlane.OnHighScoreSubmitted -= NoteSuccess;
        Parlane.OnAchievementSubmitted -= NoteSuccess;
        Parlane.OnBlobUploaded -= NoteSuccess;
        Parlane.OnHighScoresDownloaded -= NoteRows;
        Parlane.OnHighScoresDownloadFailed -= NoteSuccess;
    }

    private static void NoteSuccess(bool success) => Note(success);
    private static void NoteRows(string rows, string leaderboardId) => Note(rows + leaderboardId);

    public void QuestionsAreAnsweredAtOnceEveryTime()
    {
        Check.True(Parlane.IsOnline() && Parlane.IsOnline() && Parlane.HasUserApprovedParlane());
        Check.Equal("tester", Parlane.LocalUserName());
        Check.Equal("1", Parlane.LocalUserID());
        Parlane.SendCommand("UserAllowsNotifications");
        Check.Equal(1f, Parlane.GetResultFloat());

        Parlane.SendCommand("");
        Check.True(Parlane.HasResult());
        Parlane.SendCommand("isonline");
        Check.True(!Parlane.HasResult());
    }

    public IEnumerator ScoresAreConfirmedLaterAndComeBackBestFirst()
    {
        Parlane.SubmitHighScore(950, 55);
        Parlane.SubmitHighScore(5000000000, 55);
        Parlane.UnlockAchievement(77);
        CheckNotes("");
        yield return Frames(2);
        CheckNotes("True True True");

        foreach (int page in new[] { 1, 2, 0 })
            Parlane.GetHighScoreForLeaderboardIDAndPageNumber("55", page, true);
        yield return Frames(2);
        CheckNotes("tester,5000000000:tester,950:55 False");
    }

    public IEnumerator ScriptsHearOfANoticeThatTheyDoNotAllow()
    {
        Parlane.NotificationHandler note = (text, category, type) => Note(text);
        Check.True(Parlane.AllowNotifications && Parlane.BootedWithUnviewedChallenges == 0);
        Parlane.AllowNotifications = false;
        Parlane.OnNotification += note;
        Parlane.SendSocialNotification("Hello");
        yield return Frames(2);
        Parlane.OnNotification -= note;
        Check.False(Parlane.AllowNotifications);
        CheckNotes("Posted: Hello");
    }

    public IEnumerator ABlobKeepsItsValuesAndOnlyOneDownloadRunsAtATime()
    {
        PlayerPrefs.SetFloat("speed", 2.5f);
        PlayerPrefs.SetString("name", "a|b");
        Parlane.UploadBlobFromPlayerPrefs("save", "speed", "name");
        Parlane.DownloadBlobToPlayerPrefs("save", new[] { "a", "b", "c" }, NoteSuccess);
        ExpectLog("still under way");
        Parlane.DownloadBlobToFile("save", "copy", NoteSuccess);
        yield return Frames(2);

        CheckNotes("True True");
        Check.Equal(2.5f, PlayerPrefs.GetFloat("a"));
        Check.Equal("a|b", PlayerPrefs.GetString("b"));
        Check.True(!PlayerPrefs.HasKey("c"));

        Parlane.DownloadBlobToFile("unknown", "copy", NoteSuccess);
        yield return Frames(2);
        CheckNotes("False");
    }

    public IEnumerator ArgumentsCannotShiftNorFilesLeaveTheDocumentsFolder()
    {
        ExpectLog("argument 1 holds \"|\"");
        Parlane.UploadBlobFromPlayerPrefs("key|PLAllowNotifications");
        ExpectLog("\"../preferences\" is not a plain file name");
        Parlane.UploadBlobFromFile("key", "../preferences");
        ExpectLog("SubmitHighScore lacks an argument");
        Parlane.SendCommand("SubmitHighScore|5");

        Parlane.UploadBlobFromPlayerPrefs("key");
        ExpectLog("\"..\" is not a plain file name");
        Parlane.DownloadBlobToFile("key", "..", NoteSuccess);
        yield return Frames(2);
        CheckNotes("True False");
    }

    public IEnumerator ADefinitionKeepsItsWholeIdentifier()
    {
        Parlane.GetChallengeDefinition(5000000000, (success, found) => Note($"{success} {found.challengeId}"));
        Parlane.IsLocalUserFollowingAnyone((success, follows) => Note($"{success} {follows}"));
        yield return Frames(2);
        CheckNotes("True 5000000000 True False");
    }
}

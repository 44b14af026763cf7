/*
 * Implements `SocialClient` within the process, from a catalogue loaded at construction and
 * records that requests change. Answers go through one queue that `Update` empties, while the
 * screens are pages of rows whose actions call back into the client. The delegate is null until
 * `Initialize`, which must therefore come before `Update` has anything to deliver and before a
 * screen is shown.
 */
#pragma once

#include "platform/overlay/ListView.h"
#include "platform/overlay/Notice.h"
#include "platform/social/SocialCatalog.h"
#include "platform/social/SocialRecords.h"

namespace vexil {

/// A service with no server and one user, who is always logged in: everything is kept in a file on this machine.
/// Challenges go to the user's own inbox.
class LocalSocialClient : public SocialClient {
public:
    // Page 3 covers places 51 to 75. The type is unsigned, so a page number has to be checked
    // before it enters the arithmetic.
    static constexpr size_t kScoresPerPage = 25;

    /// See `SocialCatalog` and `SocialRecords` for the two files.
    LocalSocialClient(const std::string& catalogPath, const std::string& recordsPath, std::string userName);

    // Keeps a pointer to `delegate`, which must outlive its use here. Of the configuration, only
    // the display name and the notification position are taken.
    void Initialize(const SocialConfiguration& configuration, SocialDelegate& delegate) override;
    void Update() override;
    /// A notice waits for the user's return.
    void ApplicationWillResignActive() override { m_Notice.SetHeld(true); }
    void ApplicationDidBecomeActive() override { m_Notice.SetHeld(false); }

    bool IsOnline() const override { return true; }
    bool HasUserApproved() const override { return true; }
    bool UserAllowsNotifications() const override { return true; }
    // Has a value from construction on, even before `UserLoggedIn` is delivered.
    std::optional<SocialUser> GetLastLoggedInUser() const override { return m_User; }
    void AskWhetherFollowingAnyone(Answer<bool> answer) override;
    void PostToSocialNetworks(const std::string& text, const std::string& imageName) override;

    void LaunchDashboard(DashboardPage page) override;
    void LaunchLeaderboard(const std::string& leaderboardID) override;
    void PresentApprovalScreen() override;
    /// A window always shows the dashboard the right way up.
    void SetDashboardOrientation(ScreenOrientation) override {}

    void SubmitHighScore(const std::string& leaderboardID, int64_t score, const std::string& displayText, bool silently,
                         Done done) override;
    // `silently` makes no difference, as reading scores shows no notice in any case.
    void GetHighScores(const std::string& leaderboardID, int page, bool silently,
                       Answer<HighScorePage> answer) override;
    void UpdateAchievement(const std::string& id, float percentComplete, bool showNotification, Done done) override;

    void GetChallengeDefinition(const std::string& id, Answer<ChallengeDefinition> answer) override;
    void DisplaySendChallenge(const std::string& definitionID, const std::string& text,
                              const std::string& data) override;
    void SubmitChallengeResult(const std::string& challengeID, int result, const std::string& description,
                               Done done) override;
    void DisplayChallengeCompleted(const ChallengeRecord& challenge, const std::string& resultData,
                                   const std::string& resultDescription,
                                   const std::string& reChallengeDescription) override;
    void WriteChallengeRecord(const ChallengeRecord& challenge, const std::string& path) const override;
    std::optional<ChallengeRecord> ReadChallengeRecord(const std::string& path) const override;

    void UploadBlob(const std::string& key, const std::string& data, Done done) override;
    void DownloadBlob(const std::string& key, Answer<std::string> answer) override;

private:
    /// Has the next `Update` call `callback` with `value`.
    template <class Callback, class Value>
    void Reply(Callback callback, Value value) {
        // Both are copied into the closure, since the caller's own may be gone by the time it
        // runs. The callback is called unchecked and so must not be empty. A `std::nullopt`
        // becomes an `Answer`'s missing value in the call.
        m_Deliveries.push_back([callback, value] { callback(value); });
    }
    void Announce(ChallengeEvent event);
    void Notify(SocialNotification notification);

    std::optional<ChallengeRecord> FindChallenge(const std::string& id) const;
    void SendChallenge(SocialRecords::Challenge challenge);
    void LaunchChallenge(const ChallengeRecord& challenge);

    // The dashboard; see LocalSocialDashboard.cpp.
    void Show(ListView::Page page, std::optional<ChallengeEvent> eventOnClosing = {});
    void OnDashboardClosed();
    // These build a page and leave it to `Show` to present it. Those that are not const give their
    // rows actions that use the client later.
    ListView::Page MakeMainPage();
    ListView::Page MakeLeaderboardList();
    ListView::Page MakeLeaderboard(const std::string& id) const;
    ListView::Page MakeAchievementList() const;
    ListView::Page MakeChallengeList();

    SocialCatalog m_Catalog;
    // Challenge ids are positions in its list, so challenges may be appended but not removed or
    // reordered.
    SocialRecords m_Records;
    SocialUser m_User;
    std::string m_GameName;
    SocialDelegate* m_Delegate = nullptr;
    // Run in the order in which they were queued.
    std::vector<std::function<void()>> m_Deliveries;

    ListView m_Dashboard;
    // Gathered by `Show` while the dashboard is open, and announced once it has closed.
    std::vector<ChallengeEvent> m_EventsOnClosing;
    Notice m_Notice;
};

}  // namespace vexil

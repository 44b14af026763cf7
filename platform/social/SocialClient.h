#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/ScreenOrientation.h"

namespace vexil {

enum class DashboardPage {
    kMain,
    kLeaderboards,
    kAchievements,
    kChallenges,
    kFindFriends,
    kWhoIsPlaying,
    kChatRooms,
    kSwitchUser
};

struct SocialUser {
    std::string id;
    std::string name;
};

struct HighScore {
    std::string leaderboardID;
    std::string userName;
    int64_t score;
    std::string displayText;
};

/// One page of a leaderboard. A client may divide it into sections, such as the user's own score and everybody's.
struct HighScorePage {
    std::vector<HighScore> entries{};  ///< Those of an undivided page.
    std::vector<std::vector<HighScore>> sections{};
};

/// A kind of challenge that the game offers.
struct ChallengeDefinition {
    std::string id;  ///< A 64-bit number in decimal.
    std::string title;
    std::string iconUrl;
    bool multiAttempt;
};

/// One challenge to the user.
struct ChallengeRecord {
    std::string id;
    ChallengeDefinition definition;
    int result = 0;
};

/// A short notice over the game.
struct SocialNotification {
    enum class Category { kHighScore = 0, kAchievement = 1, kChallenge = 2, kSocial = 3 };
    enum class Type { kSuccess = 0, kError = 1 };

    std::string text;
    Category category;
    Type type;
};

/// What happens on the client's own screens.
enum class ChallengeEvent { kRestarted = 0, kCompletedScreenClosed = 2, kSendScreenClosed = 3, kSent = 4 };

enum class NotificationPosition { kBottom = 0, kTop = 1 };

/// How the game introduces itself to the service. A client ignores the settings of what it does not offer.
struct SocialConfiguration {
    std::string productKey;
    std::string productSecret;  ///< Never logged or stored.
    std::string displayName;
    std::string shortDisplayName;  ///< For where there is little room.
    ScreenOrientation dashboardOrientation;
    NotificationPosition notificationPosition;
    bool enablesPushNotifications;
    bool disablesUserGeneratedContent;
    bool promptsToPostAchievements;
    bool alwaysAsksForApprovalInDebug;
};

/// Hears of what the user does with the client. Called on the main thread.
class SocialDelegate {
public:
    virtual void DashboardWillAppear() = 0;
    virtual void DashboardDidDisappear() = 0;
    virtual void UserLoggedIn(const std::string& userID) = 0;
    virtual void UserLoggedOut(const std::string& userID) = 0;

    virtual void BootedWithUnviewedChallenges(int count) = 0;
    virtual void UserLaunchedChallenge(const ChallengeRecord& challenge, const std::string& data) = 0;
    virtual void ChallengeEventOccurred(ChallengeEvent event) = 0;

    virtual bool IsNotificationAllowed() = 0;
    /// Whether or not it is allowed to show.
    virtual void NotificationOccurred(const SocialNotification& notification) = 0;

protected:
    ~SocialDelegate() = default;
};

/// A social-gaming service: leaderboards, achievements, challenges, cloud storage and a dashboard that shows them.
///
/// A request with a callback is answered exactly once, never before it returns but from a later `Update`. An answer
/// without a value means that the request failed.
class SocialClient {
public:
    using Done = std::function<void(bool success)>;
    template <class T>
    using Answer = std::function<void(const std::optional<T>&)>;

    virtual ~SocialClient() = default;

    virtual void Initialize(const SocialConfiguration& configuration, SocialDelegate& delegate) = 0;
    /// Delivers answers and events. Called often, also while the player is paused.
    virtual void Update() = 0;
    virtual void ApplicationWillResignActive() = 0;
    virtual void ApplicationDidBecomeActive() = 0;

    virtual bool IsOnline() const = 0;
    virtual bool HasUserApproved() const = 0;
    virtual bool UserAllowsNotifications() const = 0;
    virtual std::optional<SocialUser> GetLastLoggedInUser() const = 0;
    virtual void AskWhetherFollowingAnyone(Answer<bool> answer) = 0;
    /// `imageName` may be empty.
    virtual void PostToSocialNetworks(const std::string& text, const std::string& imageName) = 0;

    virtual void LaunchDashboard(DashboardPage page) = 0;
    virtual void LaunchLeaderboard(const std::string& leaderboardID) = 0;
    virtual void PresentApprovalScreen() = 0;
    virtual void SetDashboardOrientation(ScreenOrientation orientation) = 0;

    virtual void SubmitHighScore(const std::string& leaderboardID, int64_t score, const std::string& displayText,
                                 bool silently, Done done) = 0;
    /// Pages count from 1.
    virtual void GetHighScores(const std::string& leaderboardID, int page, bool silently,
                               Answer<HighScorePage> answer) = 0;
    virtual void UpdateAchievement(const std::string& id, float percentComplete, bool showNotification, Done done) = 0;

    virtual void GetChallengeDefinition(const std::string& id, Answer<ChallengeDefinition> answer) = 0;
    virtual void DisplaySendChallenge(const std::string& definitionID, const std::string& text,
                                      const std::string& data) = 0;
    virtual void SubmitChallengeResult(const std::string& challengeID, int result, const std::string& description,
                                       Done done) = 0;
    virtual void DisplayChallengeCompleted(const ChallengeRecord& challenge, const std::string& resultData,
                                           const std::string& resultDescription,
                                           const std::string& reChallengeDescription) = 0;
    /// A record's file has the client's own format.
    virtual void WriteChallengeRecord(const ChallengeRecord& challenge, const std::string& path) const = 0;
    virtual std::optional<ChallengeRecord> ReadChallengeRecord(const std::string& path) const = 0;

    virtual void UploadBlob(const std::string& key, const std::string& data, Done done) = 0;
    virtual void DownloadBlob(const std::string& key, Answer<std::string> answer) = 0;
};

}  // namespace vexil

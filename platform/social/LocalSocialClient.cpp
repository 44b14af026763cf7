/*
 * Serves social requests from a catalogue and a records file on this machine. A request that
 * stores something changes `m_Records` in memory, saves them and reports how the save went; after
 * a failed save the change still stands for the rest of the run. Answers, notifications and
 * challenge events wait as closures in `m_Deliveries` until `Update` runs them. `Initialize` has
 * to come before the first event is delivered, because those closures use `m_Delegate`.
 */
#include "platform/social/LocalSocialClient.h"

#include <algorithm>
#include <utility>

#include "base/FileSystem.h"
#include "platform/storage/LeadingNumber.h"
#include "platform/storage/SafeFile.h"

namespace vexil {
namespace {

using Category = SocialNotification::Category;

constexpr const char* kLocalUserID = "1";

SocialNotification::Type ToType(bool success) {
    return success ? SocialNotification::Type::kSuccess : SocialNotification::Type::kError;
}

}  // namespace

LocalSocialClient::LocalSocialClient(const std::string& catalogPath, const std::string& recordsPath,
                                     std::string userName)
    : m_User{kLocalUserID, std::move(userName)} {
    m_Catalog.Load(catalogPath);
    m_Records.Open(recordsPath);
    // The callback captures `this`, so the client must stay at one address: a copy would carry a
    // callback to the old object.
    m_Dashboard.onClosed = [this] { OnDashboardClosed(); };
}

void LocalSocialClient::Initialize(const SocialConfiguration& configuration, SocialDelegate& delegate) {
    m_GameName = configuration.displayName;
    m_Notice.isAtTop = configuration.notificationPosition == NotificationPosition::kTop;
    m_Delegate = &delegate;
    // At once, as the first scripts may ask for it.
    const auto unviewed = std::ranges::count(m_Records.challenges, false, &SocialRecords::Challenge::isViewed);
    m_Delegate->BootedWithUnviewedChallenges(static_cast<int>(unviewed));
    // Queued, so the login is reported by the first `Update` and not from within this call.
    m_Deliveries.push_back([this] { m_Delegate->UserLoggedIn(m_User.id); });
}

void LocalSocialClient::Update() {
    m_Notice.Update();
    // The queue is emptied before anything in it runs. A callback may make a new request, whose
    // answer then waits in a fresh queue for the next `Update` instead of growing the vector under
    // this loop.
    for (const std::function<void()>& deliver : std::exchange(m_Deliveries, {})) deliver();
}

void LocalSocialClient::Announce(ChallengeEvent event) {
    m_Deliveries.push_back([this, event] { m_Delegate->ChallengeEventOccurred(event); });
}

void LocalSocialClient::Notify(SocialNotification notification) {
    m_Deliveries.push_back([this, notification] {
        // Permission is asked for at delivery, so the game's state at that moment decides, not its
        // state when the notice was queued.
        if (m_Delegate->IsNotificationAllowed()) m_Notice.Show(notification.text);
        m_Delegate->NotificationOccurred(notification);
    });
}

void LocalSocialClient::AskWhetherFollowingAnyone(Answer<bool> answer) {
    Reply(answer, false);
}

void LocalSocialClient::PostToSocialNetworks(const std::string& text, const std::string& imageName) {
    // "Hi" with the image "a.png" is kept as "Hi [a.png]", while the notice shows the bare text.
    m_Records.posts.push_back(imageName.empty() ? text : text + " [" + imageName + "]");
    Notify({"Posted: " + text, Category::kSocial, ToType(m_Records.Save())});
}

void LocalSocialClient::SubmitHighScore(const std::string& leaderboardID, int64_t score, const std::string& displayText,
                                        bool silently, Done done) {
    const size_t rank = m_Records.AddScore(leaderboardID, {score, displayText});
    const bool isSaved = m_Records.Save();
    if (!silently) {
        // A failed save takes precedence over the rank. Rank 1 needs a score above all those kept,
        // as `AddScore` puts a tie after the older score.
        const char* heading = !isSaved ? "Score not saved: " : rank == 1 ? "New best score: " : "Score recorded: ";
        Notify({heading + displayText, Category::kHighScore, ToType(isSaved)});
    }
    Reply(done, isSaved);
}

void LocalSocialClient::GetHighScores(const std::string& leaderboardID, int page, bool, Answer<HighScorePage> answer) {
    // A page below 1 is a failed request, whereas a page past the end or an unknown leaderboard
    // succeeds with no entries.
    if (page < 1) return Reply(answer, std::nullopt);

    std::vector<HighScore> entries;
    if (const auto found = m_Records.leaderboards.find(leaderboardID); found != m_Records.leaderboards.end()) {
        const std::vector<SocialRecords::Score>& scores = found->second;
        // Page 2 of 30 scores runs from index 25 up to min(50, 30), which gives five entries.
        for (size_t i = (page - 1) * kScoresPerPage; i < std::min(page * kScoresPerPage, scores.size()); ++i) {
            entries.push_back({leaderboardID, m_User.name, scores[i].score, scores[i].displayText});
        }
    }
    Reply(answer, HighScorePage{.entries = std::move(entries)});
}

void LocalSocialClient::UpdateAchievement(const std::string& id, float percentComplete, bool showNotification,
                                          Done done) {
    // Progress is never taken back.
    float& progress = m_Records.achievements[id];
    // With 40 stored, a report of 30 changes nothing and shows no notice, yet `done` still hears
    // whether the save worked.
    const bool advances = percentComplete > progress && progress < SocialRecords::kComplete;
    if (advances) progress = std::min(percentComplete, SocialRecords::kComplete);

    const bool isSaved = m_Records.Save();
    if (advances && showNotification) {
        const std::string title = SocialCatalog::Describe(m_Catalog.achievements, id, "Achievement").title;
        Notify(
            {title + ": " + std::to_string(static_cast<int>(progress)) + "%", Category::kAchievement, ToType(isSaved)});
    }
    Reply(done, isSaved);
}

void LocalSocialClient::GetChallengeDefinition(const std::string& id, Answer<ChallengeDefinition> answer) {
    Reply(answer, m_Catalog.FindChallenge(id));
}

std::optional<ChallengeRecord> LocalSocialClient::FindChallenge(const std::string& id) const {
    // An id is the challenge's index in `m_Records.challenges`. Turning the number back into text
    // refuses spellings such as "07" or "3x", so each challenge has just one id.
    const auto index = static_cast<size_t>(ParseLeadingInt64(id));
    if (index >= m_Records.challenges.size() || std::to_string(index) != id) return std::nullopt;

    // A stored challenge whose definition has left the catalogue counts as not found.
    const std::optional<ChallengeDefinition> definition =
        m_Catalog.FindChallenge(m_Records.challenges[index].definitionID);
    return definition ? std::optional(ChallengeRecord{id, *definition}) : std::nullopt;
}

void LocalSocialClient::SendChallenge(SocialRecords::Challenge challenge) {
    m_Records.challenges.push_back(std::move(challenge));
    // Queued before the dashboard closes, so that `kSent` reaches the game ahead of the events
    // that `OnDashboardClosed` queues.
    if (m_Records.Save()) Announce(ChallengeEvent::kSent);
    m_Dashboard.Close();
}

void LocalSocialClient::LaunchChallenge(const ChallengeRecord& challenge) {
    m_Dashboard.Close();
    // The index is not checked here: the record must come from `FindChallenge`.
    m_Delegate->UserLaunchedChallenge(challenge, m_Records.challenges[ParseLeadingInt(challenge.id)].data);
}

void LocalSocialClient::SubmitChallengeResult(const std::string& challengeID, int result,
                                              const std::string& description, Done done) {
    if (!FindChallenge(challengeID)) return Reply(done, false);

    // The outcome must not be empty, as `MakeChallengeList` takes an empty one for a challenge
    // without a result. A result of 12 without a description becomes "Result 12".
    m_Records.challenges[ParseLeadingInt(challengeID)].outcome =
        description.empty() ? "Result " + std::to_string(result) : description;
    Reply(done, m_Records.Save());
}

void LocalSocialClient::WriteChallengeRecord(const ChallengeRecord& challenge, const std::string& path) const {
    // The id is enough, as `ReadChallengeRecord` looks up the rest and so gives the catalogue's
    // current definition.
    WriteFileAtomically(path, challenge.id);
}

std::optional<ChallengeRecord> LocalSocialClient::ReadChallengeRecord(const std::string& path) const {
    std::string id;
    return IsFileCreated(path) && ReadStringFromFile(id, path) ? FindChallenge(id) : std::nullopt;
}

void LocalSocialClient::UploadBlob(const std::string& key, const std::string& data, Done done) {
    m_Records.blobs[key] = data;
    Reply(done, m_Records.Save());
}

void LocalSocialClient::DownloadBlob(const std::string& key, Answer<std::string> answer) {
    const auto found = m_Records.blobs.find(key);
    // An unknown key is answered without a value, which differs from a stored blob that is empty.
    Reply(answer, found != m_Records.blobs.end() ? std::optional(found->second) : std::nullopt);
}

}  // namespace vexil

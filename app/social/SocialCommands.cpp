#include "app/social/SocialCommands.h"

#include <algorithm>
#include <ranges>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "engine/host/PlayerPrefs.h"
#include "platform/storage/LeadingNumber.h"
#include "platform/storage/PreferenceStore.h"
#include "platform/storage/SafeFile.h"
#include "platform/storage/UserFolders.h"

namespace vexil {
namespace {

using Submission = ScriptEntryPoints::Submission;
using Keys = std::span<const std::string>;

constexpr const char* kChallengeDataFile = "PLChallengeData.dat";
constexpr const char* kChallengeRecordFile = "PLChallengeToUser.dat";
constexpr float kAchievementComplete = 100;

std::nullopt_t Refuse(const std::string& reason) {
    LogError("Parlane: " + reason);
    return std::nullopt;
}

std::optional<std::string> GetDocumentPath(const std::string& name) {
    if (name.empty() || name == "." || name == ".." ||
        name.find_first_of(std::string_view("/\0", 2)) != std::string::npos) {
        return Refuse("\"" + name + "\" is not a plain file name.");
    }
    const std::string folder = GetDocumentsPath();
    if (folder.empty()) return Refuse("there is no documents folder.");
    return AppendPathName(folder, name);
}

std::optional<std::string> ReadDocument(const std::string& name) {
    const std::optional<std::string> path = GetDocumentPath(name);
    if (!path) return std::nullopt;

    std::string contents;
    if (!IsFileCreated(*path) || !ReadStringFromFile(contents, *path)) return Refuse("cannot read \"" + name + "\".");
    return contents;
}

bool WriteDocument(const std::string& name, const std::string& contents) {
    const std::optional<std::string> path = GetDocumentPath(name);
    return path && WriteFileAtomically(*path, contents);
}

std::optional<std::string> ArchivePreferences(Keys keys) {
    ValueList values;
    for (const std::string& key : keys) {
        const std::optional<StoredValue> value = GetPreferenceStore().Find(key);
        if (!value) return Refuse("the preference \"" + key + "\" holds no value.");
        values.push_back(*value);
    }
    return ArchiveValues(values);
}

/// Spare keys and spare values are left alone. Bad data stores nothing.
bool RestorePreferences(Keys keys, const std::string& archive) {
    const std::optional<ValueList> values = UnarchiveValues(archive);
    if (!values) return false;
    for (size_t i = 0; i < std::min(keys.size(), values->size()); ++i) GetPreferenceStore().Set(keys[i], (*values)[i]);
    return true;
}

/// On a divided page the leaderboard is the second section.
std::span<const HighScore> GetListedScores(const HighScorePage& page) {
    if (page.sections.empty()) return page.entries;
    return page.sections.size() >= 2 ? page.sections[1] : std::span<const HighScore>();
}

/// "name,score:" for each entry. Names come from other people, so they lose the characters that could forge a row.
std::string FormatRows(std::span<const HighScore> scores) {
    std::string rows;
    for (const HighScore& entry : scores) {
        std::string name = entry.userName;
        std::ranges::replace_if(name, [](char c) { return c == ',' || c == ':'; }, '_');
        rows += name + "," + std::to_string(entry.score) + ":";
    }
    return rows;
}

}  // namespace

SocialCommands::SocialCommands(SocialClient& client, const ScriptEntryPoints& scripts)
    : m_Client(client), m_Scripts(scripts) {
    AddUserCommands();
    AddScoreCommands();
    AddChallengeCommands();
    AddStorageCommands();
}

void SocialCommands::Add(std::string_view name, size_t requiredArguments, std::function<void(Arguments)> run) {
    m_Commands.push_back({name, requiredArguments, std::move(run)});
}

void SocialCommands::Run(std::string_view text) {
    if (text.empty()) return;
    PlayerPrefs::DeleteKey(kResultKey);

    std::vector<std::string> parts;
    for (const auto part : std::views::split(text, '|')) parts.emplace_back(part.begin(), part.end());
    const auto command = std::ranges::find(m_Commands, parts.front(), &Command::name);
    if (command == m_Commands.end()) return;

    const Arguments arguments = Arguments(parts).subspan(1);
    if (arguments.size() < command->requiredArguments) {
        Refuse(parts.front() + " lacks an argument.");
        return;
    }
    command->run(arguments);
}

void SocialCommands::AddUserCommands() {
    Add("IsOnline", 0, [this](Arguments) { PlayerPrefs::SetInt(kResultKey, m_Client.IsOnline()); });
    Add("HasUserApprovedParlane", 0,
        [this](Arguments) { PlayerPrefs::SetInt(kResultKey, m_Client.HasUserApproved()); });
    Add("UserAllowsNotifications", 0,
        [this](Arguments) { PlayerPrefs::SetInt(kResultKey, m_Client.UserAllowsNotifications()); });
    Add("LocalUserID", 0, [this](Arguments) {
        if (const auto user = m_Client.GetLastLoggedInUser()) PlayerPrefs::SetString(kResultKey, user->id);
    });
    Add("LocalUserName", 0, [this](Arguments) {
        if (const auto user = m_Client.GetLastLoggedInUser()) PlayerPrefs::SetString(kResultKey, user->name);
    });
    Add("IsLocalUserFollowingAnyone", 0, [this](Arguments) {
        m_Client.AskWhetherFollowingAnyone([this](const std::optional<bool>& follows) {
            m_Scripts.TriggerFollowingResultCallback(follows.has_value(), follows.value_or(false));
        });
    });
    Add("SendSocialNotification", 2, [this](Arguments a) { m_Client.PostToSocialNetworks(a[0], a[1]); });

    Add("PresentUserParlaneApprovalModal", 0, [this](Arguments) { m_Client.PresentApprovalScreen(); });
    Add("LaunchDashboard", 1, [this](Arguments a) {
        const DashboardPage page{ParseLeadingInt(a[0])};
        m_Client.LaunchDashboard(
            page > DashboardPage::kMain && page <= DashboardPage::kSwitchUser ? page : DashboardPage::kMain);
    });
    Add("LaunchDashboardWithLeaderboardID", 1, [this](Arguments a) { m_Client.LaunchLeaderboard(a[0]); });
    Add("SetDashboardOrientation", 1,
        [this](Arguments a) { m_Client.SetDashboardOrientation(ScreenOrientation{ParseLeadingInt(a[0])}); });
}

void SocialCommands::AddScoreCommands() {
    Add("SubmitHighScore", 4, [this](Arguments a) {
        m_Client.SubmitHighScore(a[2], ParseLeadingInt64(a[0]), a[1], ParseLeadingBool(a[3]),
                                 ReportAs(Submission::kHighScore));
    });
    Add("GetHighScoreForLeaderboardIDAndPageNumber", 3, [this](Arguments a) {
        m_Client.GetHighScores(a[0], ParseLeadingInt(a[1]), ParseLeadingBool(a[2]),
                               [this](const auto& page) { ReceiveHighScores(page); });
    });
    Add("UnlockAchievement", 1, [this](Arguments a) {
        m_Client.UpdateAchievement(a[0], kAchievementComplete, false, ReportAs(Submission::kAchievement));
    });
    Add("UpdateAchievement", 3, [this](Arguments a) {
        m_Client.UpdateAchievement(a[0], ParseLeadingFloat(a[1]), ParseLeadingBool(a[2]),
                                   ReportAs(Submission::kAchievement));
    });
}

void SocialCommands::AddChallengeCommands() {
    Add("GetChallengeDefinition", 1, [this](Arguments a) {
        m_Client.GetChallengeDefinition(a[0], [this](const auto& definition) { ReceiveDefinition(definition); });
    });
    Add("DisplaySendChallengeModalWithPlayerPrefs", 2,
        [this](Arguments a) { SendChallenge(a, ArchivePreferences(a.subspan(2))); });
    Add("DisplaySendChallengeModalWithFile", 3, [this](Arguments a) { SendChallenge(a, ReadDocument(a[2])); });

    Add("GetChallengeDataToPlayerPrefs", 0, [](Arguments keys) {
        if (const Data data = ReadDocument(kChallengeDataFile)) RestorePreferences(keys, *data);
    });
    Add("GetChallengeDataToFile", 1, [](Arguments a) {
        if (const Data data = ReadDocument(kChallengeDataFile)) WriteDocument(a[0], *data);
    });

    Add("SubmitChallengeResult", 2, [this](Arguments a) {
        if (const auto challenge = GetCurrentChallenge()) {
            m_Client.SubmitChallengeResult(challenge->id, ParseLeadingInt(a[0]), a[1],
                                           ReportAs(Submission::kChallengeResult));
        }
    });
    Add("DisplayChallengeCompletedModalWithPlayerPrefs", 3,
        [this](Arguments a) { CompleteChallenge(a, ArchivePreferences(a.subspan(3))); });
    Add("DisplayChallengeCompletedModalWithFile", 4, [this](Arguments a) { CompleteChallenge(a, ReadDocument(a[3])); });
}

void SocialCommands::AddStorageCommands() {
    Add("UploadBlobFromPlayerPrefs", 1, [this](Arguments a) { Upload(a[0], ArchivePreferences(a.subspan(1))); });
    Add("UploadBlobFromFile", 2, [this](Arguments a) { Upload(a[0], ReadDocument(a[1])); });
    Add("DownloadBlobToPlayerPrefs", 1, [this](Arguments a) {
        Download(a[0], [keys = std::vector(a.begin() + 1, a.end())](const std::string& data) {
            return RestorePreferences(keys, data);
        });
    });
    Add("DownloadBlobToFile", 2, [this](Arguments a) {
        Download(a[0], [name = a[1]](const std::string& data) { return WriteDocument(name, data); });
    });
}

SocialClient::Done SocialCommands::ReportAs(Submission submission) const {
    return [this, submission](bool success) { m_Scripts.TriggerDeferredResultEvent(submission, success); };
}

void SocialCommands::SetCurrentChallenge(const ChallengeRecord& challenge, const std::string& data) const {
    if (const auto path = GetDocumentPath(kChallengeRecordFile)) m_Client.WriteChallengeRecord(challenge, *path);
    WriteDocument(kChallengeDataFile, data);
}

std::optional<ChallengeRecord> SocialCommands::GetCurrentChallenge() const {
    const std::optional<std::string> path = GetDocumentPath(kChallengeRecordFile);
    const std::optional<ChallengeRecord> challenge = path ? m_Client.ReadChallengeRecord(*path) : std::nullopt;
    return challenge ? challenge : Refuse("no challenge has been started.");
}

void SocialCommands::SendChallenge(Arguments arguments, const Data& data) {
    if (data) m_Client.DisplaySendChallenge(arguments[0], arguments[1], *data);
}

void SocialCommands::CompleteChallenge(Arguments arguments, const Data& data) {
    std::optional<ChallengeRecord> challenge = GetCurrentChallenge();
    if (!challenge || !data) return;
    challenge->result = ParseLeadingInt(arguments[0]);
    m_Client.DisplayChallengeCompleted(*challenge, *data, arguments[1], arguments[2]);
}

void SocialCommands::Upload(const std::string& blobKey, const Data& data) {
    if (data) m_Client.UploadBlob(blobKey, *data, ReportAs(Submission::kBlob));
}

void SocialCommands::Download(const std::string& blobKey, std::function<bool(const std::string&)> store) {
    m_Client.DownloadBlob(blobKey, [this, store](const Data& data) {
        m_Scripts.TriggerDownloadCloudBlobResultCallback(data && store(*data));
    });
}

void SocialCommands::ReceiveDefinition(const std::optional<ChallengeDefinition>& definition) const {
    if (definition) {
        PlayerPrefs::SetString("PLChallengeDefinition_title", definition->title);
        // As text, because an integer preference has only 32 bits.
        PlayerPrefs::SetString("PLChallengeDefinition_challengeId", definition->id);
        PlayerPrefs::SetString("PLChallengeDefinition_iconUrl", definition->iconUrl);
        PlayerPrefs::SetInt("PLChallengeDefinition_multiAttempt", definition->multiAttempt);
    }
    m_Scripts.TriggerChallengeDefinitionResultCallback(definition.has_value());
}

void SocialCommands::ReceiveHighScores(const std::optional<HighScorePage>& page) const {
    if (!page) return m_Scripts.TriggerHighScoreDownloadFailed();
    const std::span<const HighScore> scores = GetListedScores(*page);
    if (!scores.empty()) m_Scripts.TriggerDeferredHighscoreResultEvent(FormatRows(scores), scores.back().leaderboardID);
}

}  // namespace vexil

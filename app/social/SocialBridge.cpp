#include "app/social/SocialBridge.h"

#include "app/PlayerEntryPoints.h"
#include "engine/host/PlayerPrefs.h"
#include "platform/Device.h"
#include "platform/storage/LeadingNumber.h"
#include "platform/storage/PreferenceStore.h"
#include "platform/storage/UserFolders.h"

namespace vexil {

constexpr const char* kCommandKey = "PLCommand";
constexpr const char* kAllowNotificationsKey = "PLAllowNotifications";

SocialBridge::SocialBridge(std::unique_ptr<SocialClient> client)
    : m_Client(std::move(client)), m_Commands(*m_Client, m_Scripts) {
    PlayerPrefs::DeleteKey(kCommandKey);
    PlayerPrefs::DeleteKey(SocialCommands::kResultKey);

    const SocialConfiguration configuration{
        .productKey = GetHostSetting("PARLANE_PRODUCT_KEY"),
        .productSecret = GetHostSetting("PARLANE_PRODUCT_SECRET"),
        .displayName = GetApplicationName(),
        .shortDisplayName = GetApplicationName(),
        .dashboardOrientation = ScreenOrientation::kLandscapeRight,
        .notificationPosition = NotificationPosition::kBottom,
        .enablesPushNotifications = true,
        .disablesUserGeneratedContent = false,
        .promptsToPostAchievements = true,
        .alwaysAsksForApprovalInDebug = false,
    };
    m_Client->Initialize(configuration, *this);

    PlayerPrefs::SetInt(kAllowNotificationsKey, 1);
    GetPreferenceStore().Observe(kCommandKey, [this] { m_Commands.Run(PlayerPrefs::GetString(kCommandKey)); });
}

SocialBridge::~SocialBridge() {
    GetPreferenceStore().Observe(kCommandKey, nullptr);
}

void SocialBridge::DashboardWillAppear() {
    PlayerSetPaused(PauseReason::kDashboard, true);
}

void SocialBridge::DashboardDidDisappear() {
    PlayerSetPaused(PauseReason::kDashboard, false);
}

void SocialBridge::UserLoggedIn(const std::string& userID) {
    m_Scripts.TriggerUserLogInEvent(ScriptEntryPoints::LogIn::kLoggedIn, userID);
}

void SocialBridge::UserLoggedOut(const std::string& userID) {
    m_Scripts.TriggerUserLogInEvent(ScriptEntryPoints::LogIn::kLoggedOut, userID);
}

void SocialBridge::BootedWithUnviewedChallenges(int count) {
    PlayerPrefs::SetInt("PLBootedWithUnviewedChallenges", count);
}

void SocialBridge::UserLaunchedChallenge(const ChallengeRecord& challenge, const std::string& data) {
    m_Commands.SetCurrentChallenge(challenge, data);
    const ChallengeDefinition& definition = challenge.definition;
    m_Scripts.TriggerStartedChallengeEvent(definition.title, ParseLeadingInt64(definition.id), definition.iconUrl,
                                           definition.multiAttempt);
}

void SocialBridge::ChallengeEventOccurred(ChallengeEvent event) {
    m_Scripts.TriggerGeneralEvent(static_cast<int32_t>(event));
}

bool SocialBridge::IsNotificationAllowed() {
    return PlayerPrefs::GetInt(kAllowNotificationsKey) != 0;
}

void SocialBridge::NotificationOccurred(const SocialNotification& notification) {
    m_Scripts.TriggerNotificationEvent(notification.text, static_cast<int32_t>(notification.category),
                                       static_cast<int32_t>(notification.type));
}

}  // namespace vexil

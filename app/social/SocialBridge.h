#pragma once

#include <memory>

#include "app/social/SocialCommands.h"

namespace vexil {

/// Joins the scripts to a social-gaming client. It runs each command that is written to the preference store while
/// that write lasts, and passes the client's events on to the scripts. The player must be running.
///
/// The service's credentials come from the environment: PARLANE_PRODUCT_KEY and PARLANE_PRODUCT_SECRET.
class SocialBridge final : private SocialDelegate {
public:
    explicit SocialBridge(std::unique_ptr<SocialClient> client);
    ~SocialBridge();

    /// Lets the client's answers through; between frames, also while the player is paused.
    void Update() { m_Client->Update(); }

    SocialClient& GetClient() { return *m_Client; }

private:
    void DashboardWillAppear() override;
    void DashboardDidDisappear() override;
    void UserLoggedIn(const std::string& userID) override;
    void UserLoggedOut(const std::string& userID) override;
    void BootedWithUnviewedChallenges(int count) override;
    void UserLaunchedChallenge(const ChallengeRecord& challenge, const std::string& data) override;
    void ChallengeEventOccurred(ChallengeEvent event) override;
    bool IsNotificationAllowed() override;
    void NotificationOccurred(const SocialNotification& notification) override;

    std::unique_ptr<SocialClient> m_Client;
    ScriptEntryPoints m_Scripts;
    SocialCommands m_Commands;
};

}  // namespace vexil

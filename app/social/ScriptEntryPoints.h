#pragma once

#include <cstdint>
#include <string>

struct _MonoImage;
struct _MonoMethod;

namespace vexil {

/// The static methods of the managed class `Parlane` through which the social client's news reaches scripts. One that
/// cannot be found is skipped; an exception that it throws is logged.
class ScriptEntryPoints {
public:
    enum class Submission : int32_t { kHighScore = 0, kAchievement = 1, kChallengeResult = 2, kBlob = 3 };
    enum class LogIn : int32_t { kLoggedIn = 0, kLoggedOut = 1 };

    /// The managed runtime must be running.
    ScriptEntryPoints();

    void TriggerGeneralEvent(int32_t type) const;
    void TriggerDeferredResultEvent(Submission type, bool success) const;
    void TriggerNotificationEvent(const std::string& text, int32_t category, int32_t type) const;
    void TriggerUserLogInEvent(LogIn type, const std::string& userID) const;
    void TriggerStartedChallengeEvent(const std::string& title, int64_t id, const std::string& text,
                                      bool multiAttempt) const;
    void TriggerFollowingResultCallback(bool success, bool followsAnyone) const;
    void TriggerChallengeDefinitionResultCallback(bool success) const;
    void TriggerDownloadCloudBlobResultCallback(bool success) const;
    void TriggerDeferredHighscoreResultEvent(const std::string& rows, const std::string& leaderboardID) const;
    void TriggerHighScoreDownloadFailed() const;

private:
    _MonoMethod* FindBridgeMethod(const char* description) const;

    _MonoImage* m_Image = nullptr;
};

}  // namespace vexil

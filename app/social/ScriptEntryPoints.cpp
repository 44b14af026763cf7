#include "app/social/ScriptEntryPoints.h"

#include <mono/metadata/assembly.h>
#include <mono/metadata/debug-helpers.h>

#include "base/text/PathNames.h"
#include "engine/scripting/runtime/ManagedCalls.h"
#include "engine/scripting/runtime/ManagedString.h"
#include "engine/scripting/runtime/MonoRuntime.h"

namespace vexil {

ScriptEntryPoints::ScriptEntryPoints() {
    const std::string path = AppendPathName(GetManagedFolder(), "Assembly-CSharp-firstpass.dll");
    if (MonoAssembly* assembly = mono_domain_assembly_open(mono_domain_get(), path.c_str()))
        m_Image = mono_assembly_get_image(assembly);
}

MonoMethod* ScriptEntryPoints::FindBridgeMethod(const char* description) const {
    if (!m_Image) return nullptr;
    MonoMethodDesc* pattern = mono_method_desc_new(description, false);
    MonoMethod* method = mono_method_desc_search_in_image(pattern, m_Image);
    mono_method_desc_free(pattern);
    return method;
}

void ScriptEntryPoints::TriggerGeneralEvent(int32_t type) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerGeneralEvent(int)"), {&type});
}

void ScriptEntryPoints::TriggerDeferredResultEvent(Submission type, bool success) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerDeferredResultEvent(int,bool)"), {&type, &success});
}

void ScriptEntryPoints::TriggerNotificationEvent(const std::string& text, int32_t category, int32_t type) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerNotificationEvent(string,int,int)"),
                         {MonoStringNew(text), &category, &type});
}

void ScriptEntryPoints::TriggerUserLogInEvent(LogIn type, const std::string& userID) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerUserLogInEvent(int,string)"), {&type, MonoStringNew(userID)});
}

void ScriptEntryPoints::TriggerStartedChallengeEvent(const std::string& title, int64_t id, const std::string& text,
                                                     bool multiAttempt) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerStartedChallengeEvent(string,long,string,bool)"),
                         {MonoStringNew(title), &id, MonoStringNew(text), &multiAttempt});
}

void ScriptEntryPoints::TriggerFollowingResultCallback(bool success, bool followsAnyone) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerFollowingResultCallback(bool,bool)"),
                         {&success, &followsAnyone});
}

void ScriptEntryPoints::TriggerChallengeDefinitionResultCallback(bool success) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerChallengeDefinitionResultCallback(bool)"), {&success});
}

void ScriptEntryPoints::TriggerDownloadCloudBlobResultCallback(bool success) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerDownloadCloudBlobResultCallback(bool)"), {&success});
}

void ScriptEntryPoints::TriggerDeferredHighscoreResultEvent(const std::string& rows,
                                                            const std::string& leaderboardID) const {
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerDeferredHighscoreResultEvent(string,string)"),
                         {MonoStringNew(rows), MonoStringNew(leaderboardID)});
}

void ScriptEntryPoints::TriggerHighScoreDownloadFailed() const {
    bool success = false;
    CallStaticMonoMethod(FindBridgeMethod("Parlane:TriggerHighScoreDownloadFailed(bool)"), {&success});
}

}  // namespace vexil

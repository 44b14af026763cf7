/*
 * Backs the scripts' `Application` class: loading levels, quitting, logging, and facts about the
 * player and its platform. Quitting is a request that is set here and can be withdrawn, so the
 * calling script goes on running. `Environment.Exit` is redirected to the same request, but ends
 * the calling script with an exception. The platform facts are registered last, because they alone
 * may be asked for in constructors.
 */
#include <csignal>
#include <cstdlib>

#include <mono/metadata/environment.h>

#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/PlayMode.h"
#include "engine/assets/files/SerializedFileFormat.h"
#include "engine/assets/loading/PreloadManager.h"
#include "engine/host/QuitRequest.h"
#include "engine/render/Screenshot.h"
#include "engine/scene/PlayerState.h"
#include "engine/scene/lifetime/Levels.h"
#include "engine/scripting/bindings/Bindings.h"
#include "engine/scripting/bindings/InternalCalls.h"
#include "engine/scripting/bindings/assets/AsyncOperationBindings.h"
#include "engine/scripting/runtime/ScriptLogCallback.h"
#include "engine/settings/BuildSettings.h"
#include "engine/settings/NumericVersion.h"
#include "engine/settings/PlayerSettings.h"
#include "platform/Device.h"
#include "platform/storage/UserFolders.h"

namespace vexil {
namespace {

// Scripts see this number through `get_platform`.
constexpr int kPlatformCode = 8;

// Scripts pass these as numbers, so the values must not change. `CommitSuicide` ignores all
// others.
enum class CrashMode { kSegmentationFault = 0, kFatalError = 1, kAbort = 2 };

bool IsLevelIndex(int index) {
    // With three levels, 0 to 2 are valid.
    return index >= 0 && index < GetBuildSettings().GetLevelCount();
}

MonoObject* LoadLevelAsync(const std::string& name, int index, bool additive, bool mustCompleteNextFrame) {
    const LevelLoadMode mode = additive ? LevelLoadMode::kAdditive : LevelLoadMode::kSingle;
    // The script gets a managed object for the running operation, by which it can follow the
    // loading.
    return CreateManagedOperation(LoadLevel(name, index, mode, mustCompleteNextFrame));
}

void CommitSuicide(CrashMode mode) {
    if (mode == CrashMode::kSegmentationFault) {
        // Printed first, because nothing after the signal would run.
        PrintConsole("Committing suicide -- Intentionally Dereferencing NULL pointer\n");
        // The runtime's own handler might take the signal for a script's null reference.
        std::signal(SIGSEGV, SIG_DFL);
        // With the default action restored, the signal ends the process.
        std::raise(SIGSEGV);
    } else if (mode == CrashMode::kFatalError) {
        DebugLog("Intentionally caused fatal error", kLogFatalError);
    } else if (mode == CrashMode::kAbort) {
        std::abort();
    }
}

/// Replaces the class library's own, which would end the process with the game unsaved.
void ExitAfterThisFrame(int status) {
    // The exit code is stored now, since the process itself ends later.
    mono_environment_exitcode_set(status);
    // Has to come before the exception, which leaves this function.
    SetQuitRequested(true);
    // Code after `Environment.Exit` must not run, so the exception unwinds the calling script.
    RaiseVexilException("The game ends, because a script called Environment.Exit(%d).", status);
}

void AddLevelCalls(InternalCalls& calls) {
    calls.Add<LoadLevelAsync>("LoadLevelAsync");
    calls.Add<GetLoadedLevel>("get_loadedLevel");
    calls.Add<GetLoadedLevelName>("get_loadedLevelName");
    calls.Add("get_isLoadingLevel", [] { return GetPreloadManager().IsLoading(); });
    calls.Add("get_levelCount", [] { return GetBuildSettings().GetLevelCount(); });
    // Nothing is streamed in this player, so no bytes are counted and a level that exists is
    // complete at once.
    calls.Add("get_streamedBytes", [] { return 0; });
    // With three levels, index 2 gives 1 and index 3 gives 0.
    calls.Add("GetStreamProgressForLevel", [](int index) { return IsLevelIndex(index) ? 1.0f : 0.0f; });
    calls.Add("GetStreamProgressForLevelByName", [](MonoString*) { return 1.0f; });
    calls.Add<IsLevelIndex>("CanStreamedLevelBeLoaded");
    // A name passes if the build settings place it among the levels, or else if a player file of
    // that name exists.
    calls.Add("CanStreamedLevelBeLoadedByName", [](const std::string& name) {
        return IsLevelIndex(GetBuildSettings().GetLevelIndex(name)) || BuildPlayerFileExists(name);
    });
    calls.Add("DontDestroyOnLoad", [](Object* target) {
        if (target) DontDestroyOnLoad(*target);
    });
    calls.Add("get_backgroundLoadingPriority", [] { return GetPreloadManager().GetThreadPriority(); });
    calls.Add("set_backgroundLoadingPriority",
              [](ThreadPriority value) { GetPreloadManager().SetThreadPriority(value); });
}

void AddPlatformFacts(InternalCalls& calls) {
    calls.Add<IsPlayModeActive>("get_isPlaying");
    calls.Add("get_isEditor", [] { return false; });
    calls.Add("get_isWebPlayer", [] { return false; });
    calls.Add("get_webSecurityEnabled", [] { return false; });
    calls.Add("get_webSecurityHostUrl", [] { return ""; });
    calls.Add("get_platform", [] { return kPlatformCode; });
    calls.Add("get_vexilVersion", [] { return kSerializedEngineVersion; });
    calls.Add("GetBuildVexilVersion", [] { return GetBuildSettings().GetNumericVersion(); });
    calls.Add<ParseNumericVersion>("GetNumericVexilVersion");
    calls.Add<GetCurrentDirectory>("get_dataPath");
    calls.Add<GetPersistentDataPath>("get_persistentDataPath");
    calls.Add<GetTemporaryCachePath>("get_temporaryCachePath");
    calls.Add<GetSystemLanguage>("get_systemLanguage");
    calls.Add("get_srcValue", [] { return GetPlayerSettings().sourceValue; });
    calls.Add("get_absoluteURL", [] { return GetPlayerSettings().absoluteURL; });
}

}  // namespace

void RegisterApplicationBindings() {
    InternalCalls calls("Application");
    AddLevelCalls(calls);
    // Registered with Mono directly, since the method belongs to a class of the class library and
    // not to `Application`.
    mono_add_internal_call("System.Environment::Exit",
                           reinterpret_cast<const void*>(&Signature<void (*)(int)>::Call<ExitAfterThisFrame>));
    calls.AddProperty<GetTargetFrameRate, SetTargetFrameRate>("targetFrameRate");
    calls.Add("get_runInBackground", [] { return GetPlayerSettings().runInBackground; });
    calls.Add("set_runInBackground", [](bool value) { GetPlayerSettings().runInBackground = value; });
    // Just sets the request, which `CancelQuit` can take back.
    calls.Add("Quit", [] { SetQuitRequested(true); });
    calls.Add("CancelQuit", [] { SetQuitRequested(false); });
    calls.Add<QueueScreenshot>("CaptureScreenshot");
    calls.Add<OpenURL>("OpenURL");
    calls.Add<CommitSuicide>("CommitSuicide");
    // There is no web page around the player to receive the call, so it is only logged.
    calls.Add("Internal_ExternalCall", [](const std::string& script) { LogInfo("External Call: " + script); });
    calls.Add("SetLogCallbackDefined", [](bool defined, bool threaded) {
        // Messages gathered so far are delivered before the callback changes; afterwards a null
        // callback turns forwarding off.
        DeliverLogToScripts();
        SetLogCallback(defined ? ForwardLogToScripts : nullptr, threaded);
    });

    // Has to follow the calls above, which change levels or settings and stay barred from
    // constructors.
    calls.AllowInConstructors();
    AddPlatformFacts(calls);
}

}  // namespace vexil

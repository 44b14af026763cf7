#include "app/PlayerEntryPoints.h"

#include <algorithm>
#include <memory>
#include <set>

#include "app/FramePacer.h"
#include "base/Clock.h"
#include "base/FileSystem.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "engine/assets/ResourceManager.h"
#include "engine/graphics/device/GfxDevice.h"
#include "engine/graphics/texture/Texture2D.h"
#include "engine/host/PlayerPrefs.h"
#include "engine/host/QuitRequest.h"
#include "engine/host/ScreenManager.h"
#include "engine/input/Touches.h"
#include "engine/player/Player.h"
#include "engine/player/PlayerLoop.h"
#include "engine/scene/PlayerState.h"
#include "engine/scripting/runtime/MonoRuntime.h"
#include "engine/settings/PlayerSettings.h"
#include "engine/settings/QualitySettings.h"
#include "platform/overlay/Keyboard.h"
#include "platform/storage/UserFolders.h"
#include "platform/window/Window.h"

namespace vexil {
namespace {

/// The values of the player setting that ask for all the pixels the screen has.
constexpr int kNativeResolution = 0;
constexpr int kHighResolution = 2;

// Not destroyed by exit(), which Xlib calls if the X server goes while the game starts: closing the window would wait
// for an answer.
std::unique_ptr<Window>& gWindow = *new std::unique_ptr<Window>;
std::set<PauseReason> gPauseReasons;

bool IsRunning() {
    return GetPlayerState() == PlayerState::kRunning;
}

ScreenOrientation GetDefaultOrientation() {
    using enum ScreenOrientation;
    constexpr ScreenOrientation kBySetting[] = {kPortrait, kPortraitUpsideDown, kLandscapeRight, kLandscapeLeft};
    const auto setting = static_cast<size_t>(GetPlayerSettings().defaultScreenOrientation);
    return setting < std::size(kBySetting) ? kBySetting[setting] : kUnknown;
}

int GetMSAASampleCount() {
    constexpr int kMostSamples = 4;
    return std::clamp(GetQualitySettings().GetCurrent().antiAliasing, 0, kMostSamples);
}

bool StartManagedRuntime(const std::string& managedFolder) {
    // The runtime would end the process itself over a missing class library.
    if (!IsMonoRuntimeRunning() && !IsFileCreated(AppendPathName(managedFolder, "mscorlib.dll"))) {
        PrintConsole("The game's folder '%s' is missing or incomplete.\n", managedFolder.c_str());
        return false;
    }
    return InitializeMonoRuntime({managedFolder}, managedFolder);
}

bool StartGraphicsDevice() {
    const int resolution = GetPlayerSettings().targetResolution;
    const int contentScale = resolution == kNativeResolution || resolution == kHighResolution ? GetScreenScale() : 1;
    gWindow = Window::Create(GetApplicationName().c_str(), GetDefaultOrientation(), contentScale);
    if (!gWindow) return false;

    InitializeGfxDevice(*gWindow);
    GetScreenManager().SetScreenSize(gWindow->GetWidth(), gWindow->GetHeight());
    return true;
}

/// A game may bring a picture for its window: a readable RGBA32 texture that its resources list under this name.
void GiveToWindow(const char* name, void (Window::*take)(std::span<const ColorRGBA32> pixels, int width)) {
    for (const PPtr<Object>& resource : GetResourceManager().FindResourcesByPath(name)) {
        Texture2D* texture = PPtr<Texture2D>(resource.GetInstanceID()).Dereference();
        const ImageView image = texture ? texture->GetImageView() : ImageView();
        if (!image.GetData() || image.GetFormat() != TextureFormat::kRGBA32) continue;
        const auto count = static_cast<size_t>(image.GetWidth()) * image.GetHeight();
        (*gWindow.*take)({reinterpret_cast<const ColorRGBA32*>(image.GetData()), count}, image.GetWidth());
    }
}

bool FailStage(const char* stage) {
    PrintConsole("   %s intialization failed\n", stage);
    PlayerQuit();
    return false;
}

}  // namespace

bool PlayerInitWithBundlePath(const std::string& bundlePath, const std::function<bool()>& openUserFiles,
                              const std::function<void()>& openServices) {
    const std::string dataFolder = AppendPathName(bundlePath, kDataFolderName);
    if (!StartManagedRuntime(AppendPathName(dataFolder, "Managed"))) return FailStage("mono");
    if (!PlayerInitEngineNoGraphics(dataFolder, bundlePath)) return FailStage("engine");
    SetApplicationName(GetPlayerSettings().productName);
    if (!openUserFiles()) {
        PlayerQuit();
        return false;
    }
    // It awoke before there were preferences.
    GetQualitySettings().AwakeAfterLoad(AwakeMode::kLoaded);
    if (!StartGraphicsDevice()) return FailStage("gfx device");
    if (!PlayerInitEngineGraphics()) return FailStage("gfx");

    InputInit();
    openServices();
    GetScreenManager().SetScreenOrientation(GetDefaultOrientation());
    if (!PlayerLoadFirstLevel()) return FailStage("engine");
    GiveToWindow("WindowIcon", &Window::SetIcon);
    GiveToWindow("WindowFrame", &Window::SetFrame);
    gWindow->Show();
    return true;
}

void InputFrameStep() {
    if (IsRunning()) AdvanceTouchFrame();
}

void PlayerFrameStep() {
    // A script may have switched it on when it heard of the pause.
    if (GetPlayerSettings().runInBackground) PlayerSetPaused(PauseReason::kInactive, false);
    // The loop begins by presenting the last frame, which was drawn for the orientation that holds now.
    gWindow->SetOrientation(GetScreenManager().GetScreenOrientation());
    gWindow->RequestSampleCount(GetMSAASampleCount());
    if (IsRunning()) {
        const double start = TimeSinceLaunch();
        const double drawing = PlayerLoop();
        const double others = TimeSinceLaunch() - start - drawing;
        gWindow->NoteFrameLoad(drawing / FramePacer::kFramePeriod, others / FramePacer::kFramePeriod);
    } else {
        gWindow->Refresh();
    }
}

void PlayerQuit() {
    PlayerShutdown();
    HideKeyboard();
    ShutdownGfxDevice();
    gWindow.reset();
    gPauseReasons.clear();
    GetScreenManager() = {};
}

void PlayerSetPaused(PauseReason reason, bool paused) {
    const bool changes = paused ? gPauseReasons.insert(reason).second : gPauseReasons.erase(reason) > 0;
    if (!changes) return;
    SetPlayerPause(gPauseReasons.empty() ? PlayerState::kRunning : PlayerState::kPaused);
    PlayerPrefs::Sync();
}

Window& GetMainWindow() {
    return *gWindow;
}

}  // namespace vexil

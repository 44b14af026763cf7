#include "app/AppController.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <dlfcn.h>
#include <unistd.h>

#include <cstdlib>

#include "app/FramePacer.h"
#include "app/PlayerEntryPoints.h"
#include "app/social/SocialBridge.h"
#include "base/Clock.h"
#include "base/Log.h"
#include "base/text/PathNames.h"
#include "base/threads/CurrentThread.h"
#include "base/threads/Thread.h"
#include "engine/host/QuitRequest.h"
#include "engine/input/Touches.h"
#include "engine/player/Player.h"
#include "engine/settings/PlayerSettings.h"
#include "platform/Device.h"
#include "platform/RunLoopSource.h"
#include "platform/social/LocalSocialClient.h"
#include "platform/storage/PreferenceStore.h"
#include "platform/storage/UserFolders.h"
#include "platform/window/Window.h"

namespace vexil {
namespace {

constexpr uint32_t kFrameRequestEvent = SDL_USEREVENT;

/// In seconds. The desktop takes the keyboard while one of its own keys is held, such as that for the volume; a program
/// that locks the screen keeps it.
constexpr double kLongestHotkey = 2;

/// Empty, with a warning, if the user has no folder to keep it in.
std::string GetUserFile(const std::string& name) {
    const std::string folder = GetUserDataFolder();
    if (folder.empty()) LogWarning("There is no folder for the user's data, so \"" + name + "\" will not be saved.");
    return folder.empty() ? folder : AppendPathName(folder, name);
}

void RequestFrame() {
    SDL_Event request{};
    request.type = kFrameRequestEvent;
    SDL_PushEvent(&request);
}

/// Xlib calls this when the X server goes, as it may when the user logs out.
int SaveGameAndExit(void*) {
    if (CurrentThread::IsMain()) {
        PrintConsole("The window or the connection to the display is lost.\n");
        // This may turn to the display as well, and so come back here.
        if (!IsQuitRequested()) PlayerShutdown(/*cleanupEngine=*/false);
        GetPreferenceStore().Sync();
    } else {
        // A thread of the OpenGL driver. The main thread is about to notice, too, unless it waits for this one.
        Thread::Sleep(2);
    }
    _exit(EXIT_FAILURE);
}

void PrepareForLossOfDisplay() {
    // Only SDL knows whether there is X, and then has loaded its library.
    void* xlib = dlopen("libX11.so.6", RTLD_LAZY | RTLD_NOLOAD);
    if (!xlib) return;
    using Handler = int (*)(void* display);
    const auto setHandler = reinterpret_cast<Handler (*)(Handler)>(dlsym(xlib, "XSetIOErrorHandler"));
    dlclose(xlib);
    if (setHandler) setHandler(SaveGameAndExit);
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
}

/// Another program can destroy the window. SDL takes no notice, and the game would go on unseen. It also hears of other
/// windows, such as that of the desktop's settings, which goes whenever their program starts anew.
void HandleDestroyedWindow(unsigned long window) {
    SDL_SysWMinfo own;
    SDL_VERSION(&own.version);
    if (SDL_GetWindowWMInfo(SDL_GL_GetCurrentWindow(), &own) && own.info.x11.window == window) SaveGameAndExit(nullptr);
}

}  // namespace

std::unique_ptr<AppController> AppController::Launch(const std::string& bundlePath) {
    PrintConsole("-> applicationDidFinishLaunching()\n");
    std::unique_ptr<UserFolderLock> lock;
    const auto openUserFiles = [&] {
        lock = UserFolderLock::Acquire();
        if (lock) {
            GetPreferenceStore().Open(GetUserFile("preferences"));
        } else {
            PrintConsole("%s is already running. Close it first: two copies would overwrite each other's saved game.\n",
                         GetApplicationName().c_str());
        }
        return lock != nullptr;
    };
    const std::string dataFolder = AppendPathName(bundlePath, kDataFolderName);
    std::unique_ptr<SocialBridge> socialBridge;
    const auto openServices = [&] {
        socialBridge = std::make_unique<SocialBridge>(std::make_unique<LocalSocialClient>(
            AppendPathName(dataFolder, "social.txt"), GetUserFile("social"), GetHostSetting("USER", "Player")));
    };
    if (!PlayerInitWithBundlePath(bundlePath, openUserFiles, openServices)) return nullptr;
    return std::unique_ptr<AppController>(new AppController(dataFolder, std::move(lock), std::move(socialBridge)));
}

AppController::AppController(const std::string& dataFolder, std::unique_ptr<UserFolderLock> lock,
                             std::unique_ptr<SocialBridge> socialBridge)
    : m_UserFolderLock(std::move(lock)), m_Input(GetMainWindow(), ProcessTouches) {
    m_Input.GetKeyMap().Load(AppendPathName(dataFolder, "keymap.txt"));
    Repaint();
    Repaint();
    // Its answers and events come only now, when the scripts have started and can hear them.
    m_SocialBridge = std::move(socialBridge);
    PrepareForLossOfDisplay();
}

AppController::~AppController() {
    PrintConsole("-> applicationWillTerminate()\n");
    PlayerQuit();
    m_SocialBridge.reset();
    GetPreferenceStore() = {};
}

void AppController::Run() {
    FramePacer pacer(RequestFrame);
    SDL_Event event;
    while (!IsQuitting() && SDL_WaitEvent(&event)) {
        if (event.type == kFrameRequestEvent) {
            Repaint();
            pacer.FrameDone();
        } else {
            HandleEvent(event);
        }
    }
}

void AppController::Repaint() {
    if (IsQuitting()) return;
    if (m_SocialBridge) m_SocialBridge->Update();
    RunLoopSource::PollAll();
    m_Input.Update();
    m_Accelerometer.Poll();

    if (m_KeyboardTakenTime && TimeSinceLaunch() > *m_KeyboardTakenTime + kLongestHotkey)
        HandleWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);

    InputFrameStep();
    PlayerFrameStep();

    m_Watchdog.Check();
    GetPreferenceStore().SaveIfDue();
}

bool AppController::IsQuitting() const {
    return m_IsClosed || IsQuitRequested();
}

void AppController::HandleEvent(const SDL_Event& event) {
    switch (event.type) {
        // SDL also turns SIGINT and SIGTERM into this event.
        case SDL_QUIT: m_IsClosed = true; return;
        case SDL_WINDOWEVENT: return HandleWindowEvent(event.window.event);
        case SDL_SYSWMEVENT: return HandleSystemEvent(*event.syswm.msg);
        case SDL_APP_LOWMEMORY: return PrintConsole("WARNING -> applicationDidReceiveMemoryWarning()\n");
        default: return m_Input.HandleEvent(event);
    }
}

void AppController::HandleWindowEvent(int kind) {
    switch (kind) {
        case SDL_WINDOWEVENT_FOCUS_LOST:
            m_KeyboardTakenTime.reset();
            m_SocialBridge->GetClient().ApplicationWillResignActive();
            PrintConsole("-> applicationDidResignActive()\n");
            m_Input.Reset();
            return PlayerSetPaused(PauseReason::kInactive, !GetPlayerSettings().runInBackground);
        case SDL_WINDOWEVENT_FOCUS_GAINED:
            PrintConsole("-> applicationDidBecomeActive()\n");
            PlayerSetPaused(PauseReason::kInactive, false);
            return m_SocialBridge->GetClient().ApplicationDidBecomeActive();
        case SDL_WINDOWEVENT_MINIMIZED: return PrintConsole("-> applicationDidEnterBackground()\n");
        case SDL_WINDOWEVENT_RESTORED: return PrintConsole("-> applicationWillEnterForeground()\n");
        case SDL_WINDOWEVENT_EXPOSED:
        case SDL_WINDOWEVENT_SIZE_CHANGED: return GetMainWindow().Invalidate();
    }
}

/// SDL doesn't tell when another program takes the keyboard and leaves the focus where it is.
void AppController::HandleSystemEvent(const SDL_SysWMmsg& message) {
    if (message.subsystem != SDL_SYSWM_X11) return;
    const XEvent& event = message.msg.x11.event;
    if (event.type == DestroyNotify) return HandleDestroyedWindow(event.xdestroywindow.window);

    // A window that is only under the cursor hears of it, too.
    if ((event.type != FocusOut && event.type != FocusIn) || event.xfocus.detail == NotifyPointer) return;
    if (event.type == FocusOut && event.xfocus.mode == NotifyGrab) {
        m_KeyboardTakenTime = TimeSinceLaunch();
    } else if (event.type == FocusIn && event.xfocus.mode == NotifyUngrab) {
        m_KeyboardTakenTime.reset();
        HandleWindowEvent(SDL_WINDOWEVENT_FOCUS_GAINED);
    }
}

}  // namespace vexil

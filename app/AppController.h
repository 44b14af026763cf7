#pragma once

#include <memory>
#include <optional>
#include <string>

#include "app/AccelerometerWatchdog.h"
#include "platform/storage/UserFolderLock.h"
#include "platform/window/WindowInput.h"

struct SDL_SysWMmsg;

namespace vexil {

class SocialBridge;

/// The application: it starts the player, feeds it input and frames, follows the window's life and ends it all again.
/// At most one may exist, on the main thread.
class AppController {
public:
    /// Starts the game in an application folder and runs its first two frames. Null, with the reason on the console,
    /// if it cannot start.
    static std::unique_ptr<AppController> Launch(const std::string& bundlePath);

    /// Tells the scripts, saves the preferences and closes the window.
    ~AppController();

    /// Runs paced frames and handles events until the user, a signal or a script asks to quit.
    void Run();

    // The steps of `Run`, for a caller that keeps the time itself.

    /// One frame.
    void Repaint();
    void HandleEvent(const SDL_Event& event);
    bool IsQuitting() const;

    WindowInput& GetInput() { return m_Input; }

private:
    AppController(const std::string& dataFolder, std::unique_ptr<UserFolderLock> lock,
                  std::unique_ptr<SocialBridge> socialBridge);

    void HandleWindowEvent(int kind);
    void HandleSystemEvent(const SDL_SysWMmsg& message);

    std::unique_ptr<UserFolderLock> m_UserFolderLock;
    WindowInput m_Input;
    Accelerometer m_Accelerometer;
    AccelerometerWatchdog m_Watchdog{m_Accelerometer};
    std::unique_ptr<SocialBridge> m_SocialBridge;
    bool m_IsClosed = false;
    /// Since when another program has all keys, though the window has the focus.
    std::optional<double> m_KeyboardTakenTime;
};

}  // namespace vexil

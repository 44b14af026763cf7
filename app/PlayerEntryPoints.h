#pragma once

#include <functional>
#include <string>

// The narrow interface through which the shell drives the engine. Main thread only.

namespace vexil {

class Window;

/// Starts the managed runtime, the engine, the window and the first level from an application folder. On failure it
/// prints which stage failed, takes everything down again and gives false. `openUserFiles` is called as soon as the
/// game's name is known, which they depend on; if it gives false, nothing starts. `openServices` is called before the
/// first script awakens.
bool PlayerInitWithBundlePath(const std::string& bundlePath, const std::function<bool()>& openUserFiles,
                              const std::function<void()>& openServices);

/// While the player is paused, these only keep the window up to date.
void InputFrameStep();
void PlayerFrameStep();

/// Ends the player and closes the window; scripts cannot cancel that. The managed runtime stays up.
void PlayerQuit();

/// What can keep the player paused.
enum class PauseReason { kInactive, kDashboard, kMovie, kWebView };

/// Pauses for a reason, or takes it back. The player resumes once no reason is left. Also saves the preferences.
void PlayerSetPaused(PauseReason reason, bool paused);

/// From a successful start until `PlayerQuit`.
Window& GetMainWindow();

}  // namespace vexil

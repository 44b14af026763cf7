#pragma once

#include <string>

// The player's life, as the application shell drives it. In order: start the managed runtime,
// `PlayerInitEngineNoGraphics`, start the graphics device, `PlayerInitEngineGraphics`, `PlayerLoadFirstLevel`, then
// `PlayerLoop` once per frame, and at last `PlayerShutdown`. A stage that fails prints why and gives false.

namespace vexil {

/// The folder, beside the executable, that holds the game.
inline constexpr const char* kDataFolderName = "Data";

/// Registers the classes and loads the settings that the window and the graphics device depend on.
bool PlayerInitEngineNoGraphics(const std::string& dataFolder, const std::string& applicationFolder);

/// Initialises the classes and loads the other global managers.
bool PlayerInitEngineGraphics();

bool PlayerLoadFirstLevel();

/// Sends the quit message and stops loading. With `cleanupEngine` it also deletes every object, after which the
/// player can start again. May follow a stage that failed.
void PlayerShutdown(bool cleanupEngine = true);

}  // namespace vexil

#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/object/ClassID.h"

namespace vexil {

/// What loading needs of the modules above it. The player sets these before the first load; each does nothing
/// until it is set.
struct PreloadHooks {
    using IDs = std::span<const InstanceID>;

    /// The first and the last act of the loading thread: reading a script component creates managed objects.
    void (*attachLoadingThread)() = [] {};
    void (*detachLoadingThread)() = [] {};

    /// The stored fields of a script class, given by its full name: two that read alike store alike. Nothing if there
    /// is no such class. Any thread may ask.
    std::optional<std::string> (*describeScriptFields)(const std::string& className) = [](const std::string&) {
        return std::optional<std::string>();
    };

    // The rest run on the main thread.

    /// Hands the textures that the loading thread has read to the graphics device.
    void (*uploadQueuedTextures)() = [] {};

    /// Replaces the scene by a level whose objects wait for `PersistentManager::IntegrateAllThreadedObjects`.
    void (*completeLevelLoad)(int levelIndex, const std::string& levelPath,
                              IDs levelManagers) = [](int, const std::string&, IDs) {};
    /// The same for the first level, when there is no scene yet.
    void (*finishMainDataLoad)(IDs levelManagers) = [](IDs) {};
    /// Follows the awakening of a level that was added to the scene.
    void (*finishAdditiveLevelLoad)(const std::string& levelPath, IDs loadedObjects) = [](const std::string&, IDs) {};

    void (*collectUnusedAssets)() = [] {};
};

inline PreloadHooks& GetPreloadHooks() {
    static PreloadHooks hooks;
    return hooks;
}

}  // namespace vexil

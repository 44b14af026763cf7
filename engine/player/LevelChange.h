#pragma once

#include <span>
#include <string>

#include "engine/object/ClassID.h"

// The main thread's end of a level load, one function for each load mode. The loading thread has read the level's
// objects and waits.

namespace vexil {

/// Replaces the scene, except for the objects marked with `DontDestroyOnLoad`.
void CompleteLevelLoad(int levelIndex, const std::string& levelPath, std::span<const InstanceID> levelManagers);

/// Puts the first level in place.
void FinishMainDataLoad(std::span<const InstanceID> levelManagers);

/// Follows the awakening of a level that is added to the scene.
void FinishAdditiveLevelLoad(const std::string& levelPath, std::span<const InstanceID> loadedObjects);

}  // namespace vexil

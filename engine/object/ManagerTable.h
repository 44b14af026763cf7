#pragma once

#include <array>
#include <span>

#include "engine/object/GameManager.h"

namespace vexil {

/// The slots of the manager table. The main data file stores the global manager of slot i under path ID i + 1.
enum ManagerIndex : int {
    kPlayerSettingsIndex,
    kInputManagerIndex,
    kTagManagerIndex,
    kAudioManagerIndex,
    kScriptMapperIndex,
    kMonoManagerIndex,
    kRenderManagerIndex,
    kTimeManagerIndex,
    kAnimationManagerIndex,
    kDelayedCallManagerIndex,
    kPhysicsManagerIndex,
    kBuildSettingsIndex,
    kNotificationManagerIndex,
    kQualitySettingsIndex,
    kResourceManagerIndex,
    kNetworkManagerIndex,
    kMasterServerInterfaceIndex,
    kSceneIndex,
    kRenderSettingsIndex,
    kHaloManagerIndex,
    kLightmapSettingsIndex,
};

constexpr int kGlobalManagerCount = kSceneIndex;
constexpr int kManagerCount = kLightmapSettingsIndex + 1;

/// Those that the main data file must hold, in the order they are loaded.
constexpr ManagerIndex kMandatoryManagers[] = {kPlayerSettingsIndex, kInputManagerIndex, kBuildSettingsIndex,
                                               kRenderManagerIndex, kQualitySettingsIndex};

/// The managers in use. A manager awakens before it enters its slot and leaves the slot when it is deleted.
struct ManagerTable {
    ManagerTable() { classIDs.fill(ClassID::kUndefined); }

    std::array<GameManager*, kManagerCount> managers{};
    std::array<ClassID, kManagerCount> classIDs;  ///< `kUndefined`: the class is not registered, the slot stays empty.
};

inline ManagerTable gManagerTable;

inline ManagerTable& GetManagerTable() {
    return gManagerTable;
}

/// Null while the slot is empty.
inline GameManager* GetManagerFromContext(ManagerIndex index) {
    return gManagerTable.managers[index];
}

/// The manager of a slot that is known to be filled.
template <class T>
T& GetManager(ManagerIndex index) {
    return *static_cast<T*>(GetManagerFromContext(index));
}

/// Runs a hook of an optional manager, if there is one.
inline void CallManager(ManagerIndex index, void (GameManager::*hook)()) {
    if (GameManager* manager = GetManagerFromContext(index)) (manager->*hook)();
}

/// Notes which of the managers' classes are registered.
void InitializeManagerTableClassIDs(ManagerTable& table);

/// A new, awake manager with default values.
GameManager& CreateDefaultManager(ClassID id);

/// Loads the given managers, then fills every slot from the live managers, making a default where there is none.
void RebuildManagerTable(std::span<const InstanceID> loadedManagers = {});

/// Fills every slot from the live managers, without making any. Returns a report of the global managers
/// that are missing or doubled; empty when all is well.
std::string ValidateManagerTable();

/// The level managers now in the table.
std::vector<InstanceID> CollectLevelManagerIDs();

}  // namespace vexil

/*
 * Fills the table of managers from the objects that are alive. The class of each slot is noted
 * first, since a slot without one is skipped. Rebuilding loads the given managers, picks one live
 * object per slot and creates a default where none is found; validating does the same picking but
 * only reports gaps and duplicates.
 */
#include "engine/object/ManagerTable.h"

#include <algorithm>

#include "base/Log.h"

namespace vexil {
namespace {

// The order must match ManagerIndex, because a position here is the slot number.
constexpr std::array<ClassID, kManagerCount> kManagerClasses = {
    ClassID::kPlayerSettings,      ClassID::kInputManager,          ClassID::kTagManager,
    ClassID::kAudioManager,        ClassID::kScriptMapper,          ClassID::kMonoManager,
    ClassID::kRenderManager,       ClassID::kTimeManager,           ClassID::kAnimationManager,
    ClassID::kDelayedCallManager,  ClassID::kPhysicsManager,        ClassID::kBuildSettings,
    ClassID::kNotificationManager, ClassID::kQualitySettings,       ClassID::kResourceManager,
    ClassID::kNetworkManager,      ClassID::kMasterServerInterface, ClassID::kScene,
    ClassID::kRenderSettings,      ClassID::kHaloManager,           ClassID::kLightmapSettings,
};

/// Those of `managers` that are alive and of class `id`, in the given order.
std::vector<GameManager*> SelectManagers(std::span<const InstanceID> managers, ClassID id) {
    std::vector<GameManager*> selected;
    for (const InstanceID instanceID : managers) {
        auto* manager = ObjectCast<GameManager>(Object::FindLoadedObject(instanceID));
        if (manager && manager->IsDerivedFrom(id)) selected.push_back(manager);
    }
    return selected;
}

}  // namespace

void InitializeManagerTableClassIDs(ManagerTable& table) {
    // Classes have to be registered before this runs; a slot whose class is unknown by then is
    // left out of later rebuilds.
    std::ranges::transform(kManagerClasses, table.classIDs.begin(),
                           [](ClassID id) { return Object::GetClassInfo(id) ? id : ClassID::kUndefined; });
}

GameManager& CreateDefaultManager(ClassID id) {
    // Expects a registered class that has a factory, as the result is used without a check.
    auto& manager = *static_cast<GameManager*>(Object::CreateObjectOfClass(id));
    manager.Reset();
    manager.AwakeAfterLoad(AwakeMode::kDefault);
    return manager;
}

void RebuildManagerTable(std::span<const InstanceID> loadedManagers) {
    // All loading comes before the list of live managers is taken, so that the loaded ones are in
    // it.
    for (const InstanceID id : loadedManagers) {
        if (!ObjectCast<GameManager>(Object::FindOrLoadObject(id))) LogError("manager == NULL");
    }

    ManagerTable& table = GetManagerTable();
    const std::vector<InstanceID> live = Object::FindInstanceIDsOfClass(ClassID::kGameManager);
    for (int slot = 0; slot < kManagerCount; ++slot) {
        const ClassID id = table.classIDs[slot];
        // The slot reads as null while a default manager for it awakens.
        table.managers[slot] = nullptr;
        if (id == ClassID::kUndefined) continue;

        const std::vector<GameManager*> candidates = SelectManagers(live, id);
        if (candidates.size() > 1) LogError("Multiple managers are loaded of type: " + Object::ClassIDToName(id));
        // The candidates are in ascending order of ID, so the lowest wins: of -12 and 6, the one
        // created at run time is taken.
        table.managers[slot] = candidates.empty() ? &CreateDefaultManager(id) : candidates.front();
    }
}

std::string ValidateManagerTable() {
    std::string report;
    ManagerTable& table = GetManagerTable();
    const std::vector<InstanceID> live = Object::FindInstanceIDsOfClass(ClassID::kGameManager);
    for (int slot = 0; slot < kManagerCount; ++slot) {
        const ClassID id = table.classIDs[slot];
        if (id == ClassID::kUndefined) continue;

        const std::vector<GameManager*> candidates = SelectManagers(live, id);
        // Slots from kGlobalManagerCount on belong to the level, where a missing or doubled
        // manager is not reported.
        if (candidates.size() != 1 && slot < kGlobalManagerCount) {
            report += (candidates.empty() ? " Missing " : " Too many instances of ") + Object::ClassIDToName(id);
        }
        // The slot is updated even when the count is wrong, so the table matches the live objects
        // after any report.
        table.managers[slot] = candidates.empty() ? nullptr : candidates.front();
    }
    return report;
}

std::vector<InstanceID> CollectLevelManagerIDs() {
    std::vector<InstanceID> ids;
    for (GameManager* manager : GetManagerTable().managers) {
        // The cast leaves out global managers; the IDs come in slot order.
        if (ObjectCast<LevelGameManager>(manager)) ids.push_back(manager->GetInstanceID());
    }
    return ids;
}

}  // namespace vexil

#include "engine/player/GlobalManagers.h"

#include "base/text/Strings.h"
#include "engine/assets/PersistentManager.h"
#include "engine/object/ManagerTable.h"

namespace vexil {
namespace {

int32_t GetPathID(int slot) {
    return slot + 1;
}

ClassID GetStoredClass(const std::string& path, int slot) {
    return AccessPersistentManager().GetClassIDFromPathAndFileID(path, GetPathID(slot));
}

/// False if the file does not hold a manager of the slot's class in the slot's place.
bool LoadManager(const std::string& path, int slot) {
    ManagerTable& table = GetManagerTable();
    // An object of another class is not even read: it might expect an engine that is fully up.
    if (!Object::IsClassDerivedFrom(GetStoredClass(path, slot), table.classIDs[slot])) return false;

    const InstanceID id = AccessPersistentManager().GetInstanceIDFromPathAndFileID(path, GetPathID(slot));
    table.managers[slot] = ObjectCast<GameManager>(Object::FindOrLoadObject(id));
    return table.managers[slot] != nullptr;
}

}  // namespace

std::string PlayerPreloadGlobalManagers(const std::string& path) {
    for (const int slot : kMandatoryManagers) {
        if (GetManagerTable().classIDs[slot] == ClassID::kUndefined) continue;
        if (!LoadManager(path, slot)) return Format("Could not preload global game manager #%i", slot);
    }
    return {};
}

std::string PlayerLoadGlobalManagers(const std::string& path) {
    ManagerTable& table = GetManagerTable();
    for (int slot = 0; slot < kGlobalManagerCount; ++slot) {
        if (table.classIDs[slot] == ClassID::kUndefined) continue;
        if (!Object::IsClassDerivedFrom(GetStoredClass(path, slot), ClassID::kGlobalGameManager)) {
            table.managers[slot] = &CreateDefaultManager(table.classIDs[slot]);
        } else if (!LoadManager(path, slot)) {
            return Format("Could not load global game manager #%i\n", slot);
        }
    }

    const std::string report = ValidateManagerTable();
    if (!report.empty()) return Format("PlayerLoadGlobalManagers: %s\n", report.c_str());
    AccessPersistentManager().SetMinimumInstanceIDs();
    return {};
}

}  // namespace vexil

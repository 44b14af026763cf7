/*
 * Maps pairs of name and class to instance IDs, filled from the reserved table without checking
 * that the file holds the assets; loading waits until one is asked for. Substitutes must be
 * provided after initialization, which would overwrite them.
 */
#include "engine/assets/BuiltinResources.h"

#include <map>

#include "base/Log.h"
#include "engine/assets/BuiltinResourceTable.h"
#include "engine/assets/PersistentManager.h"

namespace vexil {
namespace {

std::map<std::pair<std::string_view, ClassID>, InstanceID> gResources;

}  // namespace

void InitializeBuiltinResources() {
    for (const BuiltinResourceInfo& info : GetBuiltinResourceTable()) {
        gResources[{info.name, info.classID}] =
            AccessPersistentManager().GetInstanceIDFromPathAndFileID(kBuiltinResourcesPath, info.pathID);
    }
}

void CleanupBuiltinResources() {
    gResources.clear();
}

void ProvideBuiltinResource(std::string_view name, const Object& resource) {
    for (const BuiltinResourceInfo& info : GetBuiltinResourceTable()) {
        if (info.name == name && resource.IsDerivedFrom(info.classID))
            gResources[{info.name, info.classID}] = resource.GetInstanceID();
    }
}

InstanceID GetBuiltinResourceID(ClassID classID, std::string_view name) {
    const auto entry = gResources.find({name, classID});
    return entry == gResources.end() ? 0 : entry->second;
}

Object* GetBuiltinResource(ClassID classID, std::string_view name) {
    const InstanceID id = GetBuiltinResourceID(classID, name);
    if (id == 0) return nullptr;

    Object* resource = Object::FindOrLoadObject(id);
    // The ID exists even when the file lacks the asset or holds another class there, hence this
    // check before callers cast.
    if (resource && resource->IsDerivedFrom(classID)) return resource;
    LogError("The resource " + std::string(name) + " could not be loaded from the resource file!");
    return nullptr;
}

}  // namespace vexil

#pragma once

#include <array>
#include <vector>

#include "engine/object/Object.h"

namespace vexil {

/// Awakens a batch of objects so that each finds what it builds on ready: first assets and managers, then rigid
/// bodies, then game objects and their other components, scripts last. Main thread only.
class LoadedObjectAwakeQueue {
public:
    /// Makes room for `count` objects.
    void Reserve(size_t count);
    void Add(const Object& object);

    /// Within a group, in the order added. An object that an earlier one destroyed is skipped.
    /// Objects that were read from a file are all checked for consistency before the first awakens.
    void AwakeAll(AwakeMode mode) const;

    /// Within a group, by ascending instance ID: for a level, the order of its file.
    void AwakeAllSorted(AwakeMode mode);

private:
    enum Group { kOthers, kRigidbodies, kSceneObjects, kScripts, kGroupCount };

    static Group GetGroup(ClassID id);

    template <class Action>
    void ForEachLiveObject(Action action) const;

    std::array<std::vector<InstanceID>, kGroupCount> m_Groups;
};

/// Checks and awakens one object that was just read from a file.
void AwakeLoadedObject(Object& object, AwakeMode mode);

}  // namespace vexil

#pragma once

#include "base/math/Quaternion.h"
#include "engine/assets/TransferUtility.h"

// Deep copies. A game object, or any of its components, is copied with all its components and its whole subtree; the
// copy is an active root, which stands where the original does and is as large. Inactive objects below an active
// original stay inactive. References among the copied objects lead to the copies, all others stay as they are.

namespace vexil {

/// The instance IDs of the sources and of their copies, sorted by source.
using ClonePairs = std::vector<RemapPair>;

/// Tells which objects no longer hold all that is stored of them, as a texture whose pixels are in the device alone.
/// The copies of these are read from the file.
void SetCloningHook(bool (*lacksStoredData)(Object&));

/// Copies without renaming or awakening. Returns the copy of `source` itself.
Object* CloneObjectImpl(Object& source, ClonePairs& pairs);

/// Copies, appends "(Clone)" to the name and places the copy in the world, but does not awaken it.
Object* CloneObject(Object& source, const Vector3f& position, const Quaternionf& rotation, ClonePairs& pairs);

void AwakeClonedObjects(const ClonePairs& pairs);

/// Both copy, rename and awaken. Null if a script destroyed the copy as it awoke.
Object* CloneObjectAt(Object& source, const Vector3f& position, const Quaternionf& rotation);
Object* CloneObjectNamed(Object& source);

}  // namespace vexil

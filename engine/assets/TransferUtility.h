#pragma once

#include <set>
#include <span>
#include <utility>
#include <vector>

#include "engine/object/Object.h"
#include "engine/transfer/TransferFlags.h"

// The four transfer passes, run over whole objects. Main thread only.

namespace vexil {

class ReferenceEncoder;
struct TypeTree;

/// Replaces `tree` by the description of the object's serialized fields.
void GenerateTypeTree(Object& object, TypeTree& tree, TransferFlags flags = kTransferNone);

/// Replaces `bytes` by the object's stored form. Without an `encoder`, references are written as instance IDs.
void WriteObjectToVector(Object& object, std::vector<uint8_t>& bytes, ReferenceEncoder* encoder = nullptr);

/// Reads what `WriteObjectToVector` wrote without an encoder. Does not awaken the object.
void ReadObjectFromVector(Object& object, std::vector<uint8_t> bytes);

/// Gives `destination`, of the same class, the serialized fields of `source` and awakens it. Both then refer to the
/// same objects.
void CopySerialized(Object& source, Object& destination);

/// An instance ID and the one that replaces it.
using RemapPair = std::pair<InstanceID, InstanceID>;

/// What happens to references that `RemapPPtrsInObject` has no pair for, or must not use it for.
enum RemapFlags : uint32_t {
    kRemapNone = 0,
    kRemapDropUnstored = 0x1,  ///< Clear references to unmapped objects that have no file.
    kRemapCloning = 0x4,       ///< Clear references marked `kMetaClearOnClone`.
};

/// Redirects the object's references. `pairs` is sorted by its first member.
void RemapPPtrsInObject(Object& object, std::span<const RemapPair> pairs, RemapFlags flags);

/// Adds the object and all it reaches through references marked `kMetaStrongReference`, loading them if need be.
void CollectPPtrs(Object& object, std::set<InstanceID>& collected);

}  // namespace vexil

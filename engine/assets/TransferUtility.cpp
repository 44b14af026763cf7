/*
 * Runs an object's own transfer methods with different passes: to describe its fields, to write or
 * read them as bytes, and to visit its references. In the last case the pass hands IDs to a
 * functor, which answers what should stand in their place; one functor here maps them by a table,
 * the other notes them and returns them unchanged. Copying is a write followed by a read through a
 * temporary byte vector.
 */
#include "engine/assets/TransferUtility.h"

#include <algorithm>

#include "base/Log.h"
#include "engine/assets/PersistentManager.h"
#include "engine/transfer/MemoryCacher.h"
#include "engine/transfer/Transfer.h"

namespace vexil {
namespace {

class RemapFunctorVectorMap final : public GenerateIDFunctor {
public:
    RemapFunctorVectorMap(std::span<const RemapPair> pairs, RemapFlags flags) : m_Pairs(pairs), m_Flags(flags) {}

    // The order of the tests decides: clearing for a clone beats keeping, and keeping beats a
    // pair. With the pairs (4, 10) and (8, 12), 8 becomes 12, while 6 lands on the entry for 8,
    // does not match, and falls to the rules for unmapped references.
    InstanceID GenerateInstanceID(InstanceID id, MetaFlags metaFlags) override {
        if ((metaFlags & kMetaClearOnClone) && (m_Flags & kRemapCloning)) return 0;
        if (metaFlags & kMetaKeepOnRemap) return id;

        const auto pair = std::ranges::lower_bound(m_Pairs, id, {}, &RemapPair::first);
        if (pair != m_Pairs.end() && pair->first == id) return pair->second;

        if (metaFlags & kMetaClearIfUnmapped) return 0;
        if ((m_Flags & kRemapDropUnstored) && AccessPersistentManager().GetPathNameOfObject(id).empty()) return 0;
        return id;
    }

private:
    std::span<const RemapPair> m_Pairs;
    RemapFlags m_Flags;
};

class IDCollectorFunctor final : public GenerateIDFunctor {
public:
    explicit IDCollectorFunctor(std::set<InstanceID>& collected) : m_Collected(collected) {}

    // Works through a list instead of recursing, so long chains of references do not deepen the
    // stack. The root goes in as if strongly referenced; if the set already holds it, nothing is
    // visited.
    void Collect(Object& root) {
        GenerateInstanceID(root.GetInstanceID(), kMetaStrongReference);
        PPtrRemapTransfer transfer(*this, kTransferNone, /*writeBack=*/false);
        while (!m_Unvisited.empty()) {
            Object* object = Object::FindLoadedObject(m_Unvisited.back());
            m_Unvisited.pop_back();
            if (object) object->VirtualTransferRemap(transfer);
        }
    }

    InstanceID GenerateInstanceID(InstanceID id, MetaFlags metaFlags) override {
        // Only a first insertion queues the object, so cycles of references come to an end.
        if ((metaFlags & kMetaStrongReference) && Object::FindOrLoadObject(id) && m_Collected.insert(id).second) {
            m_Unvisited.push_back(id);
        }
        return id;
    }

private:
    std::set<InstanceID>& m_Collected;
    std::vector<InstanceID> m_Unvisited;
};

}  // namespace

void GenerateTypeTree(Object& object, TypeTree& tree, TransferFlags flags) {
    tree = {};
    TypeTreeTransfer transfer(tree, flags, &object, Object::GetClassInfo(object.GetClassID())->size);
    object.VirtualTransferTypeTree(transfer);
}

void WriteObjectToVector(Object& object, std::vector<uint8_t>& bytes, ReferenceEncoder* encoder) {
    bytes.clear();
    MemoryCacher cache(bytes);
    BinaryWriteTransfer transfer(cache, encoder ? kTransferSerializedFile : kTransferNone, encoder);
    object.VirtualTransferWrite(transfer);
    if (!transfer.CompleteWriting()) LogError("Error while writing serialized data.");
}

// Owns its bytes, so a caller that is done with them can move them in, as `CopySerialized` does.
void ReadObjectFromVector(Object& object, std::vector<uint8_t> bytes) {
    MemoryCacher cache(bytes);
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    object.VirtualTransferRead(transfer);
    if (transfer.IsOutOfBounds()) LogError("Error while reading serialized data.");
}

void CopySerialized(Object& source, Object& destination) {
    std::vector<uint8_t> bytes;
    WriteObjectToVector(source, bytes);
    ReadObjectFromVector(destination, std::move(bytes));
    destination.ClearForReuse();
    destination.AwakeAfterLoad(AwakeMode::kCreated);
}

void RemapPPtrsInObject(Object& object, std::span<const RemapPair> pairs, RemapFlags flags) {
    RemapFunctorVectorMap functor(pairs, flags);
    PPtrRemapTransfer transfer(functor, kTransferNone, /*writeBack=*/true);
    object.VirtualTransferRemap(transfer);
}

void CollectPPtrs(Object& object, std::set<InstanceID>& collected) {
    IDCollectorFunctor(collected).Collect(object);
}

}  // namespace vexil

/*
 * Turns a transfer body into a tree of its fields without touching a stream. Nested
 * `TransferField` calls give the tree its nesting, and visits to single values fill in the byte
 * size of the field open at that moment. Containers are shown by one default-made sample, so an
 * empty one is described as fully as a full one.
 */
#pragma once

#include "engine/transfer/TransferBase.h"
#include "engine/transfer/TypeTree.h"

namespace vexil {

/// The pass that records which fields a body visits. The first field visited becomes the root.
class TypeTreeTransfer : public TransferBase<TypeTreeTransfer> {
public:
    static constexpr bool kIsBuildingTypeTree = true;

    /// Fields within the `objectSize` bytes at `object` get a byte offset.
    TypeTreeTransfer(TypeTree& root, TransferFlags flags, const void* object, size_t objectSize);

    template <class Members>
    void TransferField(const char* name, const char* typeName, void* address, MetaFlags flags, Members members) {
        BeginField(name, typeName, address, flags);
        members();
        EndField();
    }

    template <class T>
    void TransferBasicData(T&) {
        // The size belongs to the field that `TransferField` has just opened, so this must not run
        // outside one.
        m_OpenFields.back()->byteSize = sizeof(T);
    }

    template <class Container>
    void TransferArray(Container&, MetaFlags flags = kMetaNone) {
        OpenArray("Array", "Array", flags);
        // Lives only for this call; the open array keeps its address out of the tree.
        typename Container::value_type sample{};
        Transfer(sample, "data");
        EndArray();
    }

    template <class Bytes>
    void TransferTypelessData(Bytes&, const char* name, MetaFlags flags = kMetaNone) {
        AddTypelessData(name, flags);
    }

    void TransferInstanceID(int32_t& instanceID);

    size_t BeginArray(size_t count, size_t minElementBytes = 1);
    void EndArray();
    void Align();
    void SetVersion(int version) { m_OpenFields.back()->version = version; }

    void BeginField(const char* name, const char* typeName, void* address, MetaFlags flags);
    void EndField();

private:
    void OpenArray(const char* name, const char* typeName, MetaFlags flags);
    void AddLeaf(const char* name, const char* typeName, int32_t byteSize, void* address, MetaFlags flags);
    void AddTypelessData(const char* name, MetaFlags flags);

    TypeTree& m_Root;
    std::vector<TypeTree*> m_OpenFields;  ///< From the root down to the active field.
    uintptr_t m_ObjectAddress;
    size_t m_ObjectSize;
    int32_t m_NextIndex = 0;
    // Above zero, nested arrays included, fields get no address or offset.
    int m_OpenArrays = 0;
};

}  // namespace vexil

/*
 * Builds the tree with a stack of open fields: `BeginField` appends a node below the top one and
 * pushes it, and `EndField` pops it and adds its size to its father's. The array, leaf and
 * raw-byte helpers are made of these two calls, which must stay paired. Flags pass down when a
 * field opens, while sizes and the alignment mark pass up when it closes.
 */
#include "engine/transfer/TypeTreeTransfer.h"

namespace vexil {

TypeTreeTransfer::TypeTreeTransfer(TypeTree& root, TransferFlags flags, const void* object, size_t objectSize)
    : TransferBase(flags),
      m_Root(root),
      m_ObjectAddress(reinterpret_cast<uintptr_t>(object)),
      m_ObjectSize(objectSize) {}

void TypeTreeTransfer::BeginField(const char* name, const char* typeName, void* address, MetaFlags flags) {
    TypeTree* node = &m_Root;
    if (!m_OpenFields.empty()) {
        TypeTree& father = *m_OpenFields.back();
        // The alignment mark tells of earlier fields inside the father, so a new child must not
        // inherit it.
        flags = MetaFlags{(flags | father.metaFlags) & ~uint32_t{kMetaAlignsWithin}};
        // Growing `children` may move closed siblings, but no open field is among them, so the
        // pointers in `m_OpenFields` stay valid.
        node = &father.children.emplace_back();
    }
    m_OpenFields.push_back(node);

    node->type = typeName;
    node->name = name;
    node->byteSize = 0;
    node->metaFlags = flags;
    const bool isLeftOut = (flags & kMetaDebug) && HasFlag(kTransferSkipDebugIndices);
    node->index = isLeftOut ? TypeTree::kNone : m_NextIndex++;

    // The elements of an array are described by a sample that is gone when the pass returns.
    if (address && m_OpenArrays == 0) {
        node->fieldAddress = address;
        // The subtraction is unsigned: an address below the object wraps to a huge offset, so one
        // comparison rejects both sides.
        const uintptr_t offset = reinterpret_cast<uintptr_t>(address) - m_ObjectAddress;
        node->byteOffset = offset < m_ObjectSize ? static_cast<int32_t>(offset) : TypeTree::kNone;
    }
}

void TypeTreeTransfer::EndField() {
    const TypeTree& child = *m_OpenFields.back();
    m_OpenFields.pop_back();
    if (m_OpenFields.empty()) return;
    TypeTree& father = *m_OpenFields.back();
    // One variable part makes the father variable too; otherwise sizes add up, as 4 + 1 = 5
    // without padding.
    const bool isVariable = father.byteSize == TypeTree::kVariableSize || child.byteSize == TypeTree::kVariableSize;
    father.byteSize = isVariable ? TypeTree::kVariableSize : father.byteSize + child.byteSize;
    if (child.metaFlags & kMetaAlignsWithin) father.metaFlags = father.metaFlags | kMetaAlignsWithin;
}

size_t TypeTreeTransfer::BeginArray(size_t, size_t) {
    OpenArray("Array", "Array", kMetaNone);
    return 1;
}

void TypeTreeTransfer::EndArray() {
    --m_OpenArrays;
    m_OpenFields.back()->byteSize = TypeTree::kVariableSize;
    EndField();
}

void TypeTreeTransfer::Align() {
    TypeTree& node = *m_OpenFields.back();
    if (!node.children.empty()) {
        node.children.back().metaFlags = node.children.back().metaFlags | kMetaAlignAfter;
        node.metaFlags = node.metaFlags | kMetaAlignsWithin;
    }
}

void TypeTreeTransfer::TransferInstanceID(int32_t& instanceID) {
    AddLeaf("m_FileID", "SInt32", sizeof(int32_t), &instanceID, kMetaHidden);
    // One ID in memory becomes two stored numbers, 8 bytes in all, so the second has no address.
    AddLeaf("m_PathID", "SInt32", sizeof(int32_t), nullptr, kMetaHidden);
}

void TypeTreeTransfer::OpenArray(const char* name, const char* typeName, MetaFlags flags) {
    BeginField(name, typeName, nullptr, flags);
    m_OpenFields.back()->isArray = true;
    ++m_OpenArrays;
    AddLeaf("size", "SInt32", sizeof(int32_t), nullptr, kMetaNone);
}

void TypeTreeTransfer::AddLeaf(const char* name, const char* typeName, int32_t byteSize, void* address,
                               MetaFlags flags) {
    BeginField(name, typeName, address, flags);
    m_OpenFields.back()->byteSize = byteSize;
    EndField();
}

void TypeTreeTransfer::AddTypelessData(const char* name, MetaFlags flags) {
    OpenArray(name, "TypelessData", kMetaNone);
    AddLeaf("data", "UInt8", sizeof(uint8_t), nullptr, flags);
    EndArray();
    // The array is closed by now, so this marks it as the last child of the field around it.
    Align();
}

}  // namespace vexil

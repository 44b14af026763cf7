#pragma once

#include <cstdint>

namespace vexil {

class BinaryReadTransfer;
class BinaryWriteTransfer;
class PPtrRemapTransfer;
class TypeTreeTransfer;

/// What a transfer body says about one field. A field inherits the flags of everything it lies in.
enum MetaFlags : uint32_t {
    kMetaNone = 0,
    kMetaHidden = 0x1,            ///< Bookkeeping rather than a setting.
    kMetaKeepOnRemap = 0x2,       ///< A reference that a copy keeps even if its target was copied too.
    kMetaClearOnClone = 0x4,      ///< A reference that a clone loses.
    kMetaNotEditable = 0x10,      ///< Derived from other data.
    kMetaNotOverridable = 0x20,   ///< Part of what the object is, such as the script of a behaviour.
    kMetaStrongReference = 0x40,  ///< The target belongs to the owner; `CollectPPtrs` follows these.
    kMetaClearIfUnmapped = 0x80,  ///< A reference that a copy loses unless its target was copied too.
    kMetaBoolean = 0x100,         ///< A byte that holds 0 or 1.
    kMetaSimple = 0x800,          ///< An everyday setting; every script field is one.
    kMetaDebug = 0x1000,          ///< Gets no index in a type tree built with `kTransferSkipDebugIndices`.
    kMetaAlignAfter = 0x4000,     ///< Type trees only: padding to 4 bytes follows the field.
    kMetaAlignsWithin = 0x8000,   ///< Type trees only: padding follows some field below this one.
    kMetaStructure = 0x10000,     ///< A link of the scene's own structure.

    /// The link between a game object and its components, or a transform and its children.
    kMetaOwnership = kMetaStructure | kMetaStrongReference | kMetaNotOverridable | kMetaHidden,
};

constexpr MetaFlags operator|(MetaFlags a, MetaFlags b) {
    return MetaFlags{uint32_t{a} | uint32_t{b}};
}

/// What a whole pass is run for.
enum TransferFlags : uint32_t {
    kTransferNone = 0,
    kTransferSerializedFile = 0x1,  ///< References are stored as (file ID, path ID), not as instance IDs.
    kTransferSkipDebugIndices = 0x20,
    kTransferPlayerData = 0x100,  ///< Set for every file the player opens.
    kTransferBigEndian = 0x200,
    kTransferLoadingThread = 0x800000,
    kTransferBuiltinResources = 0x1000000,
    kTransferAssetCollection = 0x2002000,  ///< The marking pass of the unused-asset collection.
    kTransferCloning = 0x4000000,          ///< From one object to another in memory, where null can stay null.
    kTransferSpareElements = 0x8000000,    ///< Writes one new object more in each list of a script's own objects.
};

constexpr TransferFlags operator|(TransferFlags a, TransferFlags b) {
    return TransferFlags{uint32_t{a} | uint32_t{b}};
}

/// Strings, byte arrays and `Align` pad the stream to a multiple of this many bytes.
inline constexpr uint32_t kStreamAlignment = 4;

/// The zero bytes that bring `position` to the next multiple of `kStreamAlignment`.
constexpr uint32_t GetPaddingAt(uint64_t position) {
    return static_cast<uint32_t>(-position % kStreamAlignment);
}

}  // namespace vexil

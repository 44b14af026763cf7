#pragma once

#include <cstdint>

namespace ph {

/// Names one low-level object. Bits 26-31 hold the registry slot of its context, bits 20-25 its `DynObjectType` and
/// bits 0-19 its index in the context's pool for that type.
///
/// A `Dyn` function that is given a handle of the wrong type, or of a released object, reports it and does nothing.
using DynHandle = uint32_t;

/// No object: the result of a failed creation, or the static world as one side of a constraint.
inline constexpr DynHandle kDynNoHandle = 0;

inline constexpr uint32_t kDynMaxContexts = 64;

enum class DynObjectType : uint32_t {
    kContext = 1,
    kShape = 2,
    kAtom = 3,
    kBodyShape = 5,
    kManager = 7,
    kFluidManager = 8,  ///< Never created; recognised only to say that fluids are not supported.
    kVolume = 11,
    kCustomConstraint = 12,
    kD6Joint = 13,
    kContactConstraint = 14,
    kExternalContact = 15,  ///< A contact held by a contact manager; valid until the next manager update.
    kTask = 17,
};

constexpr DynHandle DynMakeHandle(uint32_t contextSlot, DynObjectType type, uint32_t index) {
    return contextSlot << 26 | static_cast<uint32_t>(type) << 20 | index;
}

constexpr uint32_t DynHandleSlot(DynHandle handle) {
    return handle >> 26;
}

constexpr DynObjectType DynHandleType(DynHandle handle) {
    return static_cast<DynObjectType>(handle >> 20 & 0x3F);
}

constexpr uint32_t DynHandleIndex(DynHandle handle) {
    return handle & 0xFFFFF;
}

}  // namespace ph

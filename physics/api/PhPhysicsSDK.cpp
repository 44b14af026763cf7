/*
 * Guards the way into the library: the caller's version and descriptor are checked first, and only
 * if both pass is the SDK acquired. A refused call returns null and leaves the SDK's references
 * alone.
 */
#include "physics/api/PhPhysicsSDK.h"

#include <bit>

#include "physics/api/impl/ApiPhysicsSDK.h"

namespace ph {

bool PhysicsSDKDescriptor::isValid() const {
    // Zero needs its own test, as `has_single_bit(0)` is false.
    const auto isCount = [](uint32_t count) { return count == 0 || std::has_single_bit(count); };
    if (fixedSize != kFixedSize || !isCount(countA) || !isCount(countB)) return false;
    if ((flags & kHasExtendedCounts) == 0) return true;
    // With an `extendedCount` of 128, 64 fits but 128 and 0 do not. If the count is 0, only
    // `kNoSubCount` passes.
    const bool subCountFits = std::has_single_bit(extendedSubCount) && extendedSubCount < extendedCount;
    return isCount(extendedCount) && (extendedSubCount == kNoSubCount || subCountFits);
}

PhPhysicsSDK* PhysicsSDKCreate(uint32_t version, PhUserAllocator* allocator, PhUserOutputStream* outputStream,
                               const PhysicsSDKDescriptor& desc, PhSDKCreateError* error) {
    PhSDKCreateError result = PhSDKCreateError::kNone;
    // The version comes first, so the descriptor of a caller with another version is not read.
    if (version != kPhSdkVersion)
        result = PhSDKCreateError::kWrongVersion;
    else if (!desc.isValid())
        result = PhSDKCreateError::kInvalidDescriptor;

    // Callers of this version and older ones do not know the last argument.
    constexpr uint32_t kLastVersionWithoutError = 0x02060100;
    // For such callers `error` may be garbage, so it must not be written through; they learn of a
    // refusal only by the null result.
    if (error && version > kLastVersionWithoutError) *error = result;
    return result == PhSDKCreateError::kNone ? &ApiPhysicsSDK::acquire(allocator, outputStream) : nullptr;
}

}  // namespace ph

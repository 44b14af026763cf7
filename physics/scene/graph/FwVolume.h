#pragma once

#include "physics/dynamics/DynHandle.h"

namespace ph {

/// Of two volumes that meet, the one of the higher kind decides what that means.
enum class VolumeKind : uint8_t {
    kShape = 0,
    kTriggerBounds = 1,  ///< The box of a shape for triggers.
    kRawBounds = 2,      ///< A box that only wants to know what is near it.
    kMeshPage = 3,
};

/// Anything that has a box in the broad phase. `BroadPhaseBridge` gives it one, and must take it away again.
class FwVolume {
public:
    FwVolume(const FwVolume&) = delete;
    FwVolume& operator=(const FwVolume&) = delete;

    VolumeKind getVolumeKind() const { return volumeKind; }
    bool isInBroadPhase() const { return volume != kDynNoHandle; }

protected:
    explicit FwVolume(VolumeKind kind) : volumeKind(kind) {}
    ~FwVolume() = default;

private:
    friend class BroadPhaseBridge;

    /// `other` is of the same kind or a lower one. No overlap is reported as ending because a volume was destroyed.
    virtual void onOverlapCreated(FwVolume& other) = 0;
    virtual void onOverlapRemoved(FwVolume& other) = 0;

    DynHandle volume = kDynNoHandle;
    uint32_t lostOverlapCount = 0;  ///< Of its overlaps that have ended and wait to be reported.
    VolumeKind volumeKind;
};

}  // namespace ph

#pragma once

#include "physics/collision/LowContactMethod.h"
#include "physics/geo/BoxPairAxes.h"

namespace ph {

/// One of the six faces of a box.
struct BoxSide {
    const PhBox& box;
    int axis;
    bool positive;

    PhVec3 outwardNormal() const { return box.rot.column(axis) * (positive ? 1.0f : -1.0f); }
};

inline constexpr size_t kMaxBoxClipPoints = 16;
using BoxClipBuffer = std::array<LowContactPoint, kMaxBoxClipPoints + 1>;

/// Finds the vertices of what is left of the incident box inside the prism below the reference face: first its own
/// corners, then the crossings of its edges in the order of `kEdgesByBits`, then the face's corners. Returns the first
/// `kMaxBoxClipPoints`, in the world and with their heights over the face.
std::span<const LowContactPoint> LowBoxBoxClip(const BoxSide& reference, const RelativeBox& incident,
                                               BoxClipBuffer& buffer);

}  // namespace ph

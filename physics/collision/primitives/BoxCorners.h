#pragma once

#include <array>

#include "physics/geo/BoxGeometry.h"

namespace ph {

/// The corners `center ± a ± b ± c`, numbered by bits: bit 0 is set for +a, bit 1 for +b and bit 2 for +c.
/// The order of a pair's contacts, and so which of them survive a limit, follows this numbering.
constexpr std::array<PhVec3, 8> cornersByBits(const PhVec3& center, const PhVec3& a, const PhVec3& b, const PhVec3& c) {
    const PhVec3 back = center - c;
    const PhVec3 front = center + c;
    return {back - b - a,  back - b + a,  back + b - a,  back + b + a,
            front - b - a, front - b + a, front + b - a, front + b + a};
}

/// The corners of a box with its z axis on bit 0 and its x axis on bit 2.
constexpr std::array<PhVec3, 8> cornersWithZFastest(const PhBox& box) {
    return cornersByBits(box.center, box.rot.column(2) * box.extents.z, box.rot.column(1) * box.extents.y,
                         box.rot.column(0) * box.extents.x);
}

inline constexpr std::array<BoxEdge, 12> kEdgesByBits{
    {{0, 1}, {1, 3}, {3, 2}, {2, 0}, {4, 5}, {5, 7}, {7, 6}, {6, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}}};

/// Four corners, clockwise as seen from outside when a, b and c are right-handed.
using BoxFace = std::array<uint8_t, 4>;

inline constexpr std::array<BoxFace, 6> kFacesByBits{
    {{0, 1, 3, 2}, {1, 5, 7, 3}, {5, 4, 6, 7}, {4, 0, 2, 6}, {2, 3, 7, 6}, {0, 4, 5, 1}}};

}  // namespace ph

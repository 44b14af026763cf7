#pragma once

#include <array>

#include "physics/foundation/math/Primitives.h"

namespace ph {

/// Two corner numbers.
using BoxEdge = std::array<uint8_t, 2>;

/// The edges of a box, by the corner numbers of `PhBox::corners`.
inline constexpr std::array<BoxEdge, 12> kBoxEdges{
    {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {7, 6}, {6, 5}, {5, 4}, {4, 7}, {1, 5}, {6, 2}, {3, 7}, {4, 0}}};

/// Its surface, counter-clockwise from outside.
inline constexpr std::array<TriangleIndices, 12> kBoxTriangles{{{0, 2, 1},
                                                                {0, 3, 2},
                                                                {1, 6, 5},
                                                                {1, 2, 6},
                                                                {5, 7, 4},
                                                                {5, 6, 7},
                                                                {4, 3, 0},
                                                                {4, 7, 3},
                                                                {3, 6, 2},
                                                                {3, 7, 6},
                                                                {5, 0, 1},
                                                                {5, 4, 0}}};

/// The unit vector in the box's frame that points out of a corner, evenly between its three faces.
PhVec3 boxCornerNormal(size_t corner);

/// The unit vector in the box's frame that points out of an edge of `kBoxEdges`, evenly between its two faces.
PhVec3 boxEdgeNormal(size_t edge);

/// The outward planes of the faces +x, -x, +y, -y, +z and -z.
std::array<PhPlane, 6> boxFacePlanes(const PhBox& box);

/// Whether `inner` lies wholly inside `outer`; they may share faces.
bool isEnclosedBy(const PhBox& inner, const PhBox& outer);

/// The smallest cube around the bounds that has the same centre.
PhBounds3 enclosingCube(const PhBounds3& bounds);

/// The tightest box around a capsule. Its first axis runs along the segment.
PhBox CapsuleBoundingOBB(const PhCapsule& capsule);

/// The capsule that is as long as the box's longest side, and as thick as the mean of the other two.
PhCapsule OBBToCapsule(const PhBox& box);

}  // namespace ph

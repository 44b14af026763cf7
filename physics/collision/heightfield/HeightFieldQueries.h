#pragma once

#include "physics/collision/heightfield/LowHeightField.h"
#include "physics/foundation/FunctionRef.h"

// Rays and triangles of a height field, all in its frame.

namespace ph {

struct HeightFieldHit {
    PhVec3 point;
    uint32_t triangle;
};

/// Where a segment first passes through a solid triangle, from either side.
std::optional<HeightFieldHit> IntersectSegmentWithHeightField(const PhSegment& segment, const LowHeightField& field);

/// The same for a ray of any length.
std::optional<HeightFieldHit> IntersectRayWithHeightField(const PhRay& ray, float maxDistance,
                                                          const LowHeightField& field);

/// Visits the solid triangles of the cells whose bounds touch `bounds`, until `visit` returns false.
void VisitHeightFieldTriangles(const LowHeightField& field, const PhBounds3& bounds, FunctionRef<bool(uint32_t)> visit);

/// A triangle as seen from the free side. Edge k runs from vertex k to the next.
struct HeightFieldFace {
    struct Edge {
        PhVec3 normal;  ///< The mean of its triangles' unit normals.
        bool isConvex;
        bool isBoundary;
    };

    PhTriangle triangle;  ///< Counter-clockwise.
    std::array<Edge, 3> edges;
};

HeightFieldFace GetHeightFieldFace(const LowHeightField& field, uint32_t triangle);

}  // namespace ph

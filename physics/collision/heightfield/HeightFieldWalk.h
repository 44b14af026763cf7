#pragma once

#include "physics/collision/heightfield/LowHeightField.h"
#include "physics/foundation/FunctionRef.h"

namespace ph {

/// Where a segment passes over or under an edge of a height field.
struct EdgeCrossing {
    uint32_t edge;
    PhVec3 point;  ///< On the edge.
    float t;       ///< The parameter on the segment.
    float offset;  ///< The segment's height above `point`.
};

/// Visits the edges that a segment in the field's frame crosses as seen along y, in their order on it, until `visit`
/// returns false. Returns whether it got to the end.
bool LowWalkHeightFieldSegment(const LowHeightField& field, const PhSegment& segment,
                               FunctionRef<bool(const EdgeCrossing&)> visit);

}  // namespace ph

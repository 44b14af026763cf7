/*
 * Checks a height field description field by field and returns the message for the first fault, or
 * null when there is none.
 */
#include "physics/mesh/heightfield/HeightFieldDesc.h"

#include <cmath>

namespace ph {

const char* PhHeightFieldDesc::findFault() const {
    if (nbRows < 2 || nbColumns < 2) return "PhHeightFieldDesc::nbRows and nbColumns must be at least 2.";
    if (format != PhHeightFieldFormat::kSample16) return "PhHeightFieldDesc::format must be kSample16.";
    if (sampleStride < sizeof(PhHeightFieldSample)) return "PhHeightFieldDesc::sampleStride must be at least 4.";
    if (samples == nullptr) return "PhHeightFieldDesc::samples must not be null.";
    // Negating the comparison makes a NaN threshold fail as well; `convexEdgeThreshold < 0` would
    // let it pass.
    if (!(convexEdgeThreshold >= 0)) return "PhHeightFieldDesc::convexEdgeThreshold must not be negative.";
    if (flags.without(PhHeightFieldFlag::kNoBoundaryEdges).any())
        return "PhHeightFieldDesc::flags may only have kNoBoundaryEdges.";
    if (verticalExtent != 0 && thickness != 0)
        return "Only one of PhHeightFieldDesc::thickness and verticalExtent may be given.";
    // At least one of the two is 0 here, so the sum is the other one, and a single test finds a
    // NaN or an infinity in either.
    return std::isfinite(verticalExtent + thickness)
               ? nullptr
               : "PhHeightFieldDesc::thickness and verticalExtent must be finite.";
}

}  // namespace ph

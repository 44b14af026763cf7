#include "physics/mesh/heightfield/HeightFieldDesc.h"

#include <cmath>

namespace ph {

bool PhHeightFieldDesc::isValid() const {
    return nbRows > 1 && nbColumns > 1 && format == PhHeightFieldFormat::kSample16 &&
           sampleStride >= sizeof(PhHeightFieldSample) && samples != nullptr && convexEdgeThreshold >= 0 &&
           !flags.without(PhHeightFieldFlag::kNoBoundaryEdges).any() && (verticalExtent == 0 || thickness == 0) &&
           std::isfinite(verticalExtent + thickness);
}

}  // namespace ph

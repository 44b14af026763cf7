#pragma once

#include "physics/collision/ccd/CCDPosedSkeleton.h"
#include "physics/foundation/Report.h"

// Only a skeleton from stored data can be this large. The searches test all of it, at a cost that grows with its
// square.

namespace ph {

inline void warnOfManyVertices(const CCDPosedSkeleton& skeleton) {
    if (skeleton.getVertices().size() <= SourceCCDSkeleton::kMaxVertices) return;
    PhFoundationReport(PhErrorCode::kInternalError,
                       "CCD skeleton with more than 64 vertices. Continuous Collision Detection may fail!");
}

inline void warnOfManyEdges(const CCDPosedSkeleton& skeleton) {
    constexpr size_t kManyEdges = 2048;
    if (skeleton.getEdges().size() <= kManyEdges) return;
    PhFoundationReport(PhErrorCode::kInternalError,
                       "Too many edges in CCD skeleton. Continuous Collision Detection may fail!");
}

}  // namespace ph

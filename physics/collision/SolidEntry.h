#pragma once

#include "physics/collision/LowContactMethod.h"

namespace ph {

/// Finds the contacts of two convex solids like `method`, and sees to it that one which came in fast leaves the way it
/// came.
///
/// A contact method looks for the shortest way out. For what has got past the middle of a thin floor within one step,
/// that is the other side. Such a solid is followed back to where it first touched, and held there until it is out.
bool LowCollideFastSolids(LowContactMethod method, const LowGeometry& g0, const LowGeometry& g1,
                          const LowCachedTransform& t0, const LowCachedTransform& t1, LowContactCallback& callback,
                          const LowContactMethodContext& context);

/// Whether two solids need that.
inline bool LowAreFastSolids(const LowGeometry& g0, const LowGeometry& g1, const LowContactMethodContext& context) {
    if (!context.motion) return false;
    if (!context.pairCache.overshoot.isZero()) return true;
    if (context.motion->lengthSquared() <= square(context.restDepth)) return false;
    const auto isThick = [](LowGeometryType type) {
        return type == LowGeometryType::kPlane || type >= LowGeometryType::kTriangleMesh;
    };
    return !isThick(g0.type) && !isThick(g1.type);
}

}  // namespace ph

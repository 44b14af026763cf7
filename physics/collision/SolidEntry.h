#pragma once

#include "physics/collision/LowContactMethod.h"

namespace ph {

/// About how far the ends of the smaller one went in the last step by turning.
float LowTurnedWay(const LowMotion& motion, const LowGeometry& g0, const LowGeometry& g1);

/// Finds the contacts of two convex solids like `method`, and sees to it that one which came in fast leaves the way it
/// came.
///
/// A contact method looks for the shortest way out. For what has got past the middle of a thin floor within one step,
/// that is the other side. Such a solid is followed back to where it first touched, and held there until it is out.
bool LowCollideFastSolids(LowContactMethod method, const LowGeometry& g0, const LowGeometry& g1,
                          const LowCachedTransform& t0, const LowCachedTransform& t1, LowContactCallback& callback,
                          const LowContactMethodContext& context);

/// Whether two solids need that. A mesh, a field or a plane has no other side to leave by.
inline bool LowAreFastSolids(const LowGeometry& g0, const LowGeometry& g1, const LowContactMethodContext& context) {
    const auto isThick = [](LowGeometryType type) {
        return type == LowGeometryType::kPlane || type >= LowGeometryType::kTriangleMesh;
    };
    if (!context.motion || isThick(g0.type) || isThick(g1.type)) return false;
    if (!context.pairCache.overshoot.isZero()) return true;
    const LowMotion& motion = *context.motion;
    return motion.way.lengthSquared() > square(context.restDepth) ||
           (motion.isTurning() && LowTurnedWay(motion, g0, g1) > context.restDepth);
}

}  // namespace ph

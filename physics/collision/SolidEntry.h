#pragma once

#include "physics/collision/LowContactMethod.h"

namespace ph {

class VertexStamps;

/// About how far the ends of the smaller one went in the last step by turning.
float LowTurnedWay(const LowMotion& motion, const LowGeometry& g0, const LowGeometry& g1);

/// Finds the contacts of two convex solids like `method`, and sees to it that a solid that came in fast leaves the way
/// it came.
///
/// A contact method looks for the shortest way out. If a solid got past the middle of a thin floor in one step, that is
/// the other side. Such a solid is followed back to where it first touched, and held there until it is out.
bool LowCollideFastSolids(LowContactMethod method, const LowGeometry& g0, const LowGeometry& g1,
                          const LowCachedTransform& t0, const LowCachedTransform& t1, LowContactCallback& callback,
                          const LowContactMethodContext& context);

/// A mesh, a field or a plane has no other side to leave by.
constexpr bool LowIsSolid(LowGeometryType type) {
    return type != LowGeometryType::kPlane && type < LowGeometryType::kTriangleMesh;
}

/// How far a solid reaches along an axis.
float LowReachAlong(const LowGeometry& solid, const LowCachedTransform& pose, const PhVec3& axis, VertexStamps& stamps);

/// Whether two solids need `LowCollideFastSolids`.
inline bool LowAreFastSolids(const LowGeometry& g0, const LowGeometry& g1, const LowContactMethodContext& context) {
    if (!context.motion || !LowIsSolid(g0.type) || !LowIsSolid(g1.type)) return false;
    if (!context.pairCache.overshoot.isZero()) return true;
    const LowMotion& motion = *context.motion;
    return motion.way.lengthSquared() > square(context.restDepth) ||
           (motion.isTurning() && LowTurnedWay(motion, g0, g1) > context.restDepth);
}

}  // namespace ph

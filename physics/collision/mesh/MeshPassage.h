#pragma once

#include <optional>
#include <utility>

#include "physics/collision/LowContactMethod.h"
#include "physics/mesh/triangle/InternalTriangleMesh.h"

namespace ph {

/// Where a point of a solid has gone through a mesh, in the mesh's frame.
struct MeshPassage {
    PhPlane plane;  ///< Of the triangle. The point is behind it.
    uint32_t triangle;
};

/// A solid that is thin for its speed may be in front of a mesh in one step and wholly behind it in the next. This
/// finds the surfaces that it has come through in the last step, or earlier if it is not out again. All is in the
/// mesh's frame.
class MeshPassageFinder {
public:
    MeshPassageFinder(const InternalTriangleMesh& triangleMesh, const PhMat34& meshPose,
                      const LowContactMethodContext& methodContext)
        : mesh(triangleMesh),
          context(methodContext),
          motion(meshPose.inverseRotate(methodContext.motion.value_or(LowMotion()).way)),
          overshoot(meshPose.inverseRotate(std::exchange(methodContext.pairCache.overshoot, {}))) {}

    /// For the middle of a solid, or for one of the two ends of a capsule.
    std::optional<MeshPassage> find(const PhVec3& point, float halfThickness, int end = 0) const;

private:
    std::optional<MeshPassage> findOnWay(const PhVec3& from, const PhVec3& to) const;
    /// Follows a point behind the mesh from in front of it. In a hollow, what is right above one triangle may be behind
    /// the next.
    PhVec3 slideInFront(const PhVec3& front, PhVec3 target) const;
    /// Right above a point that is behind the plane.
    PhVec3 pointInFront(const PhPlane& plane, const PhVec3& point) const;

    const InternalTriangleMesh& mesh;
    const LowContactMethodContext& context;
    const PhVec3 motion;
    const PhVec3 overshoot;  ///< Before that, if the solid is to leave this mesh as it leaves another piece of a floor.
};

}  // namespace ph

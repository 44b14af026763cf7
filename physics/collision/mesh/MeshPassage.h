#pragma once

#include <array>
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

/// The surfaces that one point has gone through: in a corner, both walls and the floor. The first is the nearest to
/// where it was.
class MeshPassages {
public:
    /// Leaves out the other side of a sheet that it has come through, as it would be clamped between the two.
    void add(const MeshPassage& passage);

    bool empty() const { return count == 0; }
    const MeshPassage& front() const { return passages[0]; }
    const MeshPassage* begin() const { return passages.data(); }
    const MeshPassage* end() const { return begin() + count; }

private:
    std::array<MeshPassage, 3> passages;
    size_t count = 0;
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
          overshoot(meshPose.inverseRotate(std::exchange(methodContext.pairCache.overshoot, {}))),
          aside(meshPose.inverseRotate(methodContext.pairCache.aside)) {}

    /// For the middle of a solid, or for one of the two ends of a capsule.
    MeshPassages find(const PhVec3& point, float halfThickness, int end = 0) const;

private:
    std::optional<MeshPassage> findOnWay(const PhVec3& from, const PhVec3& to) const;
    /// Follows a point from in front of the mesh, and stays there. In a hollow, a point right above one triangle may be
    /// behind the next.
    PhVec3 follow(const PhVec3& front, PhVec3 point, MeshPassages& passages) const;
    /// Right above a point that is behind the plane.
    PhVec3 pointInFront(const PhPlane& plane, const PhVec3& point) const;

    const InternalTriangleMesh& mesh;
    const LowContactMethodContext& context;
    const PhVec3 motion;
    const PhVec3 overshoot;  ///< Before that, if the solid is to leave this mesh as it leaves another piece of a floor.
    const PhVec3 aside;
};

}  // namespace ph

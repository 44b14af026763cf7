/*
 * Answers queries for the half-space behind an infinite plane, and places its low-level and debug
 * forms. The stored plane is in world space without a body and in the actor's frame with one, so
 * bounds, overlaps, rays and drawing go through getWorldPlane first. getLowGeometryPose takes the
 * stored plane as it is, since Shape::computeLowLevelPose brings in the body's mass frame
 * afterwards.
 */
#include "physics/scene/shapes/PlaneShape.h"

#include "physics/foundation/math/Frames.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/RayTests.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

/// The world axis that the normal runs along exactly, in either direction.
std::optional<int> alignedAxis(const PhVec3& normal) {
    for (int axis = 0; axis < 3; ++axis) {
        // The comparison is exact: a normal that is off by one rounding step counts as unaligned.
        if (absolute(normal) == PhVec3::unitAxis(axis)) return axis;
    }
    return std::nullopt;
}

PerpendicularAxes tangentsOf(const PhVec3& normal) {
    const std::optional<int> axis = alignedAxis(normal);
    if (!axis) return PhBuildPerpendicularAxes(normal);
    // The sign on the first tangent keeps normal, first and second right-handed, as a rotation
    // must be. For (0, -1, 0) the axis is 1, which gives (0, 0, -1) and (1, 0, 0).
    return {PhVec3::unitAxis((*axis + 1) % 3) * normal[*axis], PhVec3::unitAxis((*axis + 2) % 3)};
}

}  // namespace

void PlaneShape::setPlane(const PhPlane& value) {
    plane = value;
    invalidateBounds();
    updateLowLevelPose();
}

PhPlane PlaneShape::getWorldPlane() const {
    if (getBody() == nullptr) return plane;
    return plane.transformed(getBody()->getActorPose(getScene().getPoseView()).toMatrix());
}

// A low-level plane passes through its origin and faces along x.
PhPose PlaneShape::getLowGeometryPose() const {
    const auto [first, second] = tangentsOf(plane.normal);
    return {PhMat33::fromColumns(plane.normal, first, second).toQuat(), plane.normal * -plane.d};
}

PhBounds3 PlaneShape::getWorldBounds() const {
    constexpr float kWorldSize = 1e6f;
    PhBounds3 bounds = PhBounds3::fromCenterExtents({}, PhVec3(kWorldSize));
    const PhPlane world = getWorldPlane();
    // A slanted plane keeps the whole cube. With normal (0, 1, 0) and d = -2 the top drops to y =
    // 2; with (0, -1, 0) and d = 2 the bottom rises to y = 2.
    if (const std::optional<int> axis = alignedAxis(world.normal)) {
        if (world.normal[*axis] > 0) {
            bounds.max[*axis] = -world.d;
        } else {
            bounds.min[*axis] = world.d;
        }
    }
    return bounds;
}

bool PlaneShape::checkOverlapSphere(const PhSphere& sphere) const {
    return PlaneSphereIntersect(getWorldPlane(), sphere);
}

bool PlaneShape::checkOverlapOBB(const PhBox& box) const {
    return PlaneBoxIntersect(getWorldPlane(), box);
}

bool PlaneShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return PlaneCapsuleIntersect(getWorldPlane(), capsule);
}

std::optional<Shape::SurfaceHit> PlaneShape::intersectRay(const RayCast& cast) const {
    const PhPlane world = getWorldPlane();
    // Rays that run along the plane or out of the half-space miss. Those that start on the plane
    // fall to the distance test below.
    if (dot(cast.ray.dir, world.normal) >= 0) return std::nullopt;
    const std::optional<RayHit> hit = PhIntersectRayWithPlane(cast.ray, world);
    if (!hit || hit->distance <= 0) return std::nullopt;
    return SurfaceHit{hit->distance, hit->point, world.normal};
}

void PlaneShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const {
    const PhPlane world = getWorldPlane();
    const auto [first, second] = tangentsOf(world.normal);
    const PhMat34 frame{PhMat33::fromColumns(first, second, world.normal), world.normal * -world.d};
    for (const float radius : {1.0f, 10.0f, 100.0f, 1000.0f}) {
        buffer.addCircle(DebugGeometryBuffer::kCircleSegments, frame, color, radius);
    }
}

}  // namespace ph

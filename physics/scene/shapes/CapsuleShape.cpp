/*
 * Answers overlap and ray queries for a capsule that runs along the y axis of its pose. Radius and
 * half height are stored; the world capsule, a segment with a radius, is built from them and the
 * global pose for each test. The setters also pass the new size on to the low-level shape.
 */
#include "physics/scene/shapes/CapsuleShape.h"

#include "physics/dynamics/DynShape.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/RayTests.h"
#include "physics/scene/DebugGeometryBuffer.h"

namespace ph {

CapsuleShape::CapsuleShape(RbActor& owner, const CoreShapeDesc& desc, const CapsuleGeometry& capsule)
    : Shape(PhShapeType::kCapsule, owner, desc),
      radius(capsule.radius),
      halfHeight(capsule.height / 2),
      capsuleFlags(capsule.flags) {}

void CapsuleShape::setRadius(float value) {
    radius = value;
    invalidateBounds();
    markInteractions();
    DynShapeSetFloat(getGeometryHandle(), DynShapeFloat::kRadius, radius);
}

void CapsuleShape::setHeight(float value) {
    halfHeight = value / 2;
    invalidateBounds();
    markInteractions();
    DynShapeSetFloat(getGeometryHandle(), DynShapeFloat::kHalfHeight, halfHeight);
}

// A low-level capsule runs along x.
PhPose CapsuleShape::getLowGeometryPose() const {
    // A quarter turn about z takes x to -y. The sign does not matter, as both ends of a capsule
    // are alike. The turn stands on the right so that it acts in the shape's own frame, before the
    // local pose.
    return getLocalPose() * PhPose{.q = PhQuat::fromAxisAngle(kAxisZ, -kPi / 2)};
}

PhCapsule CapsuleShape::getWorldCapsule() const {
    const PhMat34& pose = getGlobalPose();
    // Column 1 is the direction of the shape's y axis in the world.
    const PhVec3 halfAxis = pose.M.column(1) * halfHeight;
    return {{pose.t - halfAxis, pose.t + halfAxis}, radius};
}

PhBounds3 CapsuleShape::getWorldBounds() const {
    return getWorldCapsule().bounds();
}

PhBounds3 CapsuleShape::computeLocalBounds() const {
    return PhBounds3::fromCenterExtents({}, {radius, halfHeight + radius, radius});
}

bool CapsuleShape::checkOverlapSphere(const PhSphere& sphere) const {
    return SphereCapsuleOverlapTest(sphere, getWorldCapsule());
}

bool CapsuleShape::checkOverlapOBB(const PhBox& box) const {
    return BoxCapsuleOverlapTest(box, getWorldCapsule());
}

bool CapsuleShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return CapsuleCapsuleOverlapTest(getWorldCapsule(), capsule);
}

std::optional<Shape::SurfaceHit> CapsuleShape::intersectRay(const RayCast& cast) const {
    const CapsuleCrossings crossings = PhIntersectRayWithCapsule(cast.ray, getWorldCapsule());
    if (crossings.count == 0) return std::nullopt;
    const float distance = *std::min_element(crossings.distances, crossings.distances + crossings.count);
    // The smallest crossing decides: with crossings at -1 and 2 the ray starts inside, and nothing
    // is hit.
    if (distance < 0) return std::nullopt;

    const PhVec3 point = cast.ray.pointAt(distance);
    const PhMat34& pose = getGlobalPose();
    // Finds the point of the axis segment nearest to the hit. With a half height of 1, a hit at y
    // = 1.3 is clamped to 1, the centre of the cap, and one at 0.4 keeps its height, so the normal
    // on the side is square to the axis.
    const float height = std::min(std::max(pose.inverseTransform(point).y, -halfHeight), halfHeight);
    return SurfaceHit{distance, point, (point - pose.transform({0, height, 0})).unit()};
}

void CapsuleShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const {
    buffer.addCapsule(getGlobalPose(), radius, halfHeight, color);
}

}  // namespace ph

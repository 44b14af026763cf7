/*
 * Answers overlap and ray queries for a box by placing its half extents in the world with the
 * shape's global pose. The overlap tests work on the resulting oriented box, while rays are
 * brought into the box's own frame instead, where it is aligned with the axes.
 */
#include "physics/scene/shapes/BoxShape.h"

#include "physics/dynamics/DynShape.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/RayTests.h"
#include "physics/scene/DebugGeometryBuffer.h"

namespace ph {

void BoxShape::setDimensions(const PhVec3& value) {
    // Stored first, because the low-level shape is then given the stored value.
    halfExtents = value;
    invalidateBounds();
    markInteractions();
    DynShapeSetVec(getGeometryHandle(), DynShapeVec::kHalfExtents, halfExtents);
}

PhBox BoxShape::getWorldOBB() const {
    const PhMat34& pose = getGlobalPose();
    return {pose.t, halfExtents, pose.M};
}

bool BoxShape::checkOverlapSphere(const PhSphere& sphere) const {
    return SphereBoxOverlapTest(sphere, getWorldOBB());
}

bool BoxShape::checkOverlapOBB(const PhBox& box) const {
    return PhBoxBoxOverlapTest(getWorldOBB(), box);
}

bool BoxShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return BoxCapsuleOverlapTest(getWorldOBB(), capsule);
}

std::optional<Shape::SurfaceHit> BoxShape::intersectRay(const RayCast& cast) const {
    const PhMat34& pose = getGlobalPose();
    // The pose only turns and moves, so lengths are kept and the distance found locally holds in
    // the world too.
    const PhRay localRay{pose.inverseTransform(cast.ray.orig), pose.inverseRotate(cast.ray.dir)};
    const std::optional<BoxFaceHit> hit = PhRayAABBFaceHit(localRay, computeLocalBounds(), getPlaceRounding());
    if (!hit) return std::nullopt;
    const PhVec3 axis = pose.M.column(hit->axis);
    // The normal faces against the ray: a local direction of -x that hits on axis 0 gives the +x
    // column of the pose.
    return SurfaceHit{hit->distance, pose.transform(hit->point), localRay.dir[hit->axis] < 0 ? axis : -axis};
}

void BoxShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const {
    buffer.addBox(getWorldOBB(), color);
}

}  // namespace ph

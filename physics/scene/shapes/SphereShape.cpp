/*
 * Answers bounds, overlap, ray and drawing requests by building the world sphere from the current
 * pose and radius and handing it to the geometry tests. The radius is the only state kept here, so
 * `setRadius` must also pass a change on to what was derived from the old value.
 */
#include "physics/scene/shapes/SphereShape.h"

#include "physics/dynamics/DynShape.h"
#include "physics/foundation/Report.h"
#include "physics/geo/Overlap.h"
#include "physics/geo/RayTests.h"
#include "physics/scene/DebugGeometryBuffer.h"

namespace ph {

void SphereShape::setRadius(float value) {
    radius = value;
    if (radius <= 0) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "SphereShape::setRadius: radius should be positive!");
    }
    // The field must hold the new value by now, because `computeLocalBounds` reads it.
    invalidateBounds();
    markInteractions();
    DynShapeSetFloat(getGeometryHandle(), DynShapeFloat::kRadius, radius);
}

PhBounds3 SphereShape::getWorldBounds() const {
    return getWorldSphere().bounds();
}

bool SphereShape::checkOverlapSphere(const PhSphere& sphere) const {
    return SphereSphereOverlapTest(getWorldSphere(), sphere);
}

bool SphereShape::checkOverlapOBB(const PhBox& box) const {
    return SphereBoxOverlapTest(getWorldSphere(), box);
}

bool SphereShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return SphereCapsuleOverlapTest(getWorldSphere(), capsule);
}

std::optional<Shape::SurfaceHit> SphereShape::intersectRay(const RayCast& cast) const {
    const PhSphere sphere = getWorldSphere();
    const std::optional<RayHit> hit = PhIntersectRayWithSphere(cast.ray, cast.maxDistance, sphere);
    if (!hit) return std::nullopt;
    // The normal runs from the centre through the hit: centre (0, 0, 0) and point (0, 2, 0) give
    // (0, 1, 0).
    return SurfaceHit{hit->distance, hit->point, (hit->point - sphere.center).unit()};
}

void SphereShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const {
    buffer.addSphere(getGlobalPose(), radius, color);
}

}  // namespace ph

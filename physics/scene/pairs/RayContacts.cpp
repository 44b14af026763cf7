/*
 * Casts a segment against one shape as a ray of the segment's length and turns the hit into a
 * contact, with a feature index just for meshes and height fields.
 */
#include "physics/scene/pairs/RayContacts.h"

#include "physics/scene/reports/ContactStream.h"
#include "physics/scene/shapes/Shape.h"

namespace ph {

std::optional<RayContact> findRayContact(const PhSegment& segment, const Shape& other) {
    using enum PhRaycastBit;
    PhRay ray{segment.p0, segment.direction()};
    const float length = ray.dir.unitize();

    const bool hasFeatures =
        other.getType() == PhShapeType::kTriangleMesh || other.getType() == PhShapeType::kHeightField;
    const bool smooth = hasFeatures && other.getMeshFlags().has(PhMeshShapeFlag::kSmoothSphereCollisions);
    PhRaycastHit hit;
    // A segment of zero length has no direction to cast along, so it counts as a miss.
    if (length == 0 || !other.raycast(ray, length, {smooth ? kNormal : kFaceNormal, kFaceIndex, kMaterial}, hit)) {
        return std::nullopt;
    }
    return RayContact{hit.point, hit.normal, hit.materialIndex, hasFeatures ? hit.internalFaceIndex : kNoFeature};
}

}  // namespace ph

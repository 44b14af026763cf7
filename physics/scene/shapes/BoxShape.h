/*
 * Describes a box by its half extents alone; the local bounds, the local sphere and the low-level
 * geometry are all computed from them on request. A change of size therefore has to go through
 * `setDimensions`, which also updates what is kept elsewhere.
 */
#pragma once

#include "physics/scene/shapes/Shape.h"

namespace ph {

/// A box around the origin of its pose, along its axes.
class BoxShape final : public Shape {
public:
    BoxShape(RbActor& owner, const CoreShapeDesc& desc, const BoxGeometry& box)
        : Shape(PhShapeType::kBox, owner, desc), halfExtents(box.halfExtents) {}

    /// Half the side lengths.
    const PhVec3& getDimensions() const { return halfExtents; }
    void setDimensions(const PhVec3& value);

    PhBox getWorldOBB() const;

    PhBounds3 computeLocalBounds() const override { return {-halfExtents, halfExtents}; }
    // Reaches the corners: half extents of 1, 2 and 2 give a radius of 3.
    PhSphere computeLocalSphere() const override { return {.radius = halfExtents.length()}; }
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    LowGeometry getLowGeometry() const override { return LowGeometry::box(halfExtents); }

    PhVec3 halfExtents;
};

}  // namespace ph

#pragma once

#include "physics/scene/shapes/Shape.h"

namespace ph {

/// The half-space behind a plane. The local pose does not move it: the plane is given in the world or, should the actor
/// have a body, in the actor's frame.
class PlaneShape final : public Shape {
public:
    PlaneShape(RbActor& owner, const CoreShapeDesc& desc, const PhPlane& initialPlane)
        : Shape(PhShapeType::kPlane, owner, desc), plane(initialPlane) {}

    const PhPlane& getPlane() const { return plane; }
    void setPlane(const PhPlane& value);

    PhPlane getWorldPlane() const;

    PhBounds3 computeLocalBounds() const override { return getWorldBounds(); }
    PhSphere computeLocalSphere() const override { return {.radius = kMaxFloat}; }
    PhBounds3 getWorldBounds() const override;
    PhSphere computeWorldSphere() const override { return computeLocalSphere(); }
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    LowGeometry getLowGeometry() const override { return LowGeometry::plane(); }
    PhPose getLowGeometryPose() const override;

    PhPlane plane;
};

}  // namespace ph

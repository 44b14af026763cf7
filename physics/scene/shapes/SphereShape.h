#pragma once

#include "physics/scene/shapes/Shape.h"

namespace ph {

/// A sphere around the origin of its pose.
class SphereShape final : public Shape {
public:
    SphereShape(RbActor& owner, const CoreShapeDesc& desc, const SphereGeometry& sphere)
        : Shape(PhShapeType::kSphere, owner, desc), radius(sphere.radius) {}

    float getRadius() const { return radius; }
    /// A radius that is not positive is reported, and stored all the same.
    void setRadius(float value);

    PhSphere getWorldSphere() const { return {getGlobalPose().t, radius}; }

    PhBounds3 computeLocalBounds() const override { return {PhVec3(-radius), PhVec3(radius)}; }
    PhSphere computeLocalSphere() const override { return checked({.radius = radius}); }
    PhBounds3 getWorldBounds() const override;
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    LowGeometry getLowGeometry() const override { return LowGeometry::sphere(radius); }

    float radius;
};

}  // namespace ph

#pragma once

#include "physics/scene/shapes/Shape.h"

namespace ph {

/// A capsule around the origin of its pose, along its y axis.
class CapsuleShape final : public Shape {
public:
    CapsuleShape(RbActor& owner, const CoreShapeDesc& desc, const CapsuleGeometry& capsule);

    float getRadius() const { return radius; }
    void setRadius(float value);

    /// The distance between the centres of the two caps.
    float getHeight() const { return 2 * halfHeight; }
    void setHeight(float value);

    /// Only `kPhCapsuleRayMode` has an effect.
    uint32_t getCapsuleFlags() const { return capsuleFlags; }
    void setCapsuleFlags(uint32_t value) { capsuleFlags = value; }

    PhCapsule getWorldCapsule() const;

    PhBounds3 computeLocalBounds() const override;
    PhSphere computeLocalSphere() const override { return checked({.radius = radius + halfHeight}); }
    PhBounds3 getWorldBounds() const override;
    bool checkOverlapSphere(const PhSphere& sphere) const override;
    bool checkOverlapOBB(const PhBox& box) const override;
    bool checkOverlapCapsule(const PhCapsule& capsule) const override;

private:
    std::optional<SurfaceHit> intersectRay(const RayCast& cast) const override;
    void drawOutline(DebugGeometryBuffer& buffer, uint32_t color) const override;
    LowGeometry getLowGeometry() const override { return LowGeometry::capsule(radius, halfHeight); }
    PhPose getLowGeometryPose() const override;

    float radius;
    float halfHeight;
    uint32_t capsuleFlags;
};

}  // namespace ph

#pragma once

#include "physics/scene/PublicTypes.h"

namespace ph {

class PhCCDSkeleton;

/// What shapes of every kind are made from.
class PhShapeDesc {
public:
    /// Besides `PhShapeFlag::kVisualization`, two bits that are stored and have no effect.
    static constexpr PhShapeFlags kDefaultFlags = PhShapeFlags::fromBits(0x120008);
    static constexpr float kDefaultSkinWidth = -1;

    virtual ~PhShapeDesc() = default;

    PhShapeType getType() const { return type; }
    /// What is wrong, for a report; null if nothing is.
    virtual const char* findFault() const;
    bool isValid() const { return !findFault(); }
    virtual void setToDefault() = 0;

    PhMat34 localPose;  ///< In the actor's frame.
    PhShapeFlags shapeFlags = kDefaultFlags;
    uint16_t group = 0;          ///< Collision group, below `kGroupCount`.
    uint16_t materialIndex = 0;  ///< By default that of the scene's default material, which has no friction.
    float density = 1;           ///< Weighs the shape against the actor's others when the mass is computed.
    float mass = -1;             ///< When positive, does so in place of the density.
    /// Two shapes rest in each other by the sum of their skin widths, but a body by no more than three eighths of how
    /// thick it is. By default, `PhParameter::kSkinWidth`.
    float skinWidth = kDefaultSkinWidth;
    void* userData = nullptr;
    const char* name = nullptr;  ///< Not copied.
    PhGroupsMask groupsMask{};
    PhCCDSkeleton* ccdSkeleton = nullptr;                 ///< Stands for the shape in continuous collision.
    PhCompartmentKinds nonInteractingCompartmentTypes{};  ///< Compartments of these kinds do not see the shape.

protected:
    explicit PhShapeDesc(PhShapeType type) : type(type) {}

private:
    PhShapeType type;
};

class PhBoxShapeDesc final : public PhShapeDesc {
public:
    explicit PhBoxShapeDesc(const PhVec3& dimensions = {}) : PhShapeDesc(PhShapeType::kBox), dimensions(dimensions) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhBoxShapeDesc(); }

    PhVec3 dimensions;  ///< Half extents; zero is allowed.
};

class PhSphereShapeDesc final : public PhShapeDesc {
public:
    explicit PhSphereShapeDesc(float radius = 1) : PhShapeDesc(PhShapeType::kSphere), radius(radius) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhSphereShapeDesc(); }

    float radius;  ///< Positive.
};

/// A capsule along the shape's y axis.
class PhCapsuleShapeDesc final : public PhShapeDesc {
public:
    explicit PhCapsuleShapeDesc(float radius = 1, float height = 1)
        : PhShapeDesc(PhShapeType::kCapsule), radius(radius), height(height) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhCapsuleShapeDesc(); }

    float radius;        ///< Positive.
    float height;        ///< Between the centres of the two end spheres; positive.
    uint32_t flags = 0;  ///< See `kPhCapsuleRayMode`.
};

/// The half-space behind the points x with dot(normal, x) = d, in world space.
class PhPlaneShapeDesc final : public PhShapeDesc {
public:
    explicit PhPlaneShapeDesc(const PhVec3& normal = kAxisY, float d = 0)
        : PhShapeDesc(PhShapeType::kPlane), normal(normal), d(d) {}
    const char* findFault() const override;
    void setToDefault() override { *this = PhPlaneShapeDesc(); }

    PhVec3 normal;
    float d;
};

}  // namespace ph

#pragma once

#include <memory>

#include "physics/foundation/math/Mat33.h"

namespace ph {

class PhScene;

/// What a field's kernel is told of a point, and what the three components of its answer mean.
enum class PhForceFieldCoordinates : uint32_t {
    kCartesian = 0,    ///< x, y and z of the field's frame.
    kSpherical = 1,    ///< Outward from the origin. The other two components are 0, and have no effect.
    kCylindrical = 2,  ///< Outward from the y axis, along it, and around it.
    /// Outward from a ring about the y axis, along the ring, and around it. A kernel of the user's gets x, y and z.
    kToroidal = 3,
};

enum class PhForceFieldKernelType : uint32_t { kLinear = 0, kCustom = 1 };

/// The law of a force field. A scene evaluates a copy, which it brings up to date at the start of every `simulate`.
/// A kernel must outlive the fields that use it.
class PhForceFieldKernel {
public:
    virtual ~PhForceFieldKernel() = default;

    /// False stands for no force and no torque. It may read the scene, but not change it.
    virtual bool evaluate(PhVec3& force, PhVec3& torque, const PhVec3& position, const PhVec3& velocity) const = 0;

    virtual PhForceFieldKernelType getType() const { return PhForceFieldKernelType::kCustom; }
    virtual std::unique_ptr<PhForceFieldKernel> clone() const = 0;
    /// Gives a clone the present values.
    virtual void update(PhForceFieldKernel& copy) const = 0;
    /// Tells a clone `PhParameter::kForceFieldKernelEpsilon`, after each update.
    virtual void takeSdkParameter(float) {}
};

/// force = (constant + velocityMultiplier × (velocityTarget − velocity) + positionMultiplier × d) × noise / falloff,
/// with d = positionTarget − position.
struct PhForceFieldLinearKernelDesc {
    PhVec3 constant{};
    PhMat33 positionMultiplier = PhMat33::zero();
    PhVec3 positionTarget{};
    PhMat33 velocityMultiplier = PhMat33::zero();
    PhVec3 velocityTarget{};
    float torusRadius = 1;  ///< Of the ring of toroidal coordinates; not negative.
    /// falloff = 1 + |d| × the sum of the linear components + |d|² × the sum of the quadratic ones.
    PhVec3 falloffLinear{};
    PhVec3 falloffQuadratic{};
    /// Each component of the force is scaled at random by 1 ± this. Every thread draws from a sequence of its own,
    /// which goes on from scene to scene, so a second run differs.
    PhVec3 noise{};
    const char* name = nullptr;  ///< Not copied.
    void* userData = nullptr;

    /// What is wrong, for a report; null if nothing is.
    const char* findFault() const {
        if (!positionMultiplier.isFinite() || !velocityMultiplier.isFinite())
            return "The multipliers of a PhForceFieldLinearKernelDesc must be finite.";
        for (const PhVec3& value : {constant, positionTarget, velocityTarget, falloffLinear, falloffQuadratic, noise}) {
            if (!value.isFinite()) return "The vectors of a PhForceFieldLinearKernelDesc must be finite.";
        }
        return torusRadius >= 0 ? nullptr : "PhForceFieldLinearKernelDesc::torusRadius must not be negative.";
    }
    bool isValid() const { return !findFault(); }
};

/// The kernel that a scene makes. See `PhForceFieldLinearKernelDesc` for the properties.
class PhForceFieldLinearKernel : public PhForceFieldKernel {
public:
    virtual PhScene& getScene() const = 0;
    virtual void saveToDesc(PhForceFieldLinearKernelDesc& desc) const = 0;
    /// Null keeps the name.
    virtual void setName(const char* name) = 0;
    virtual const char* getName() const = 0;

    virtual void setConstant(const PhVec3& value) = 0;
    virtual PhVec3 getConstant() const = 0;
    virtual void setPositionMultiplier(const PhMat33& value) = 0;
    virtual PhMat33 getPositionMultiplier() const = 0;
    virtual void setPositionTarget(const PhVec3& value) = 0;
    virtual PhVec3 getPositionTarget() const = 0;
    virtual void setVelocityMultiplier(const PhMat33& value) = 0;
    virtual PhMat33 getVelocityMultiplier() const = 0;
    virtual void setVelocityTarget(const PhVec3& value) = 0;
    virtual PhVec3 getVelocityTarget() const = 0;
    virtual void setTorusRadius(float value) = 0;
    virtual float getTorusRadius() const = 0;
    virtual void setNoise(const PhVec3& value) = 0;
    virtual PhVec3 getNoise() const = 0;

    // These two store a negative component as 1.
    virtual void setFalloffLinear(const PhVec3& value) = 0;
    virtual PhVec3 getFalloffLinear() const = 0;
    virtual void setFalloffQuadratic(const PhVec3& value) = 0;
    virtual PhVec3 getFalloffQuadratic() const = 0;

protected:
    ~PhForceFieldLinearKernel() override = default;
};

}  // namespace ph

#pragma once

// The ten kinds of joint. physics/scene/joints/JointSettings.h explains their settings.

#include "physics/api/joints/PhJoint.h"

namespace ph {

/// Slides along its axis; the actors stay turned as they were when it was loaded.
using PhPrismaticJoint = PhJointOf<PhPrismaticJointDesc>;
/// Slides along its axis and turns about it.
using PhCylindricalJoint = PhJointOf<PhCylindricalJointDesc>;
/// Keeps anchor 1 on the line through anchor 0 along axis 0.
using PhPointOnLineJoint = PhJointOf<PhPointOnLineJointDesc>;
/// Keeps anchor 1 in the plane through anchor 0 across axis 0.
using PhPointInPlaneJoint = PhJointOf<PhPointInPlaneJointDesc>;
/// Keeps the distance between its anchors within bounds.
using PhDistanceJoint = PhJointOf<PhDistanceJointDesc>;
/// Keeps the actors as they stood when it was loaded.
using PhFixedJoint = PhJointOf<PhFixedJointDesc>;

/// A hinge. Setting its limits, motor or spring also switches them on.
class PhRevoluteJoint : public PhJointOf<PhRevoluteJointDesc> {
public:
    virtual void setLimits(const PhJointLimitPairDesc& limits) = 0;
    virtual PhJointLimitPairDesc getLimits() const = 0;
    virtual void setMotor(const PhMotorDesc& motor) = 0;
    virtual PhMotorDesc getMotor() const = 0;
    virtual void setSpring(const PhSpringDesc& spring) = 0;
    virtual PhSpringDesc getSpring() const = 0;
    virtual void setFlags(PhRevoluteFlags flags) = 0;
    virtual PhRevoluteFlags getFlags() const = 0;
    virtual void setProjectionMode(PhProjectionMode mode) = 0;
    virtual PhProjectionMode getProjectionMode() const = 0;

    /// Of side 0 relative to side 1, from -pi to pi; 0 where the two normals meet.
    virtual float getAngle() const = 0;
    virtual float getVelocity() const = 0;

protected:
    ~PhRevoluteJoint() = default;
};

/// A ball joint. These setters wake nobody.
class PhSphericalJoint : public PhJointOf<PhSphericalJointDesc> {
public:
    virtual void setFlags(PhSphericalFlags flags) = 0;
    virtual PhSphericalFlags getFlags() const = 0;
    virtual void setProjectionMode(PhProjectionMode mode) = 0;
    virtual PhProjectionMode getProjectionMode() const = 0;

protected:
    ~PhSphericalJoint() = default;
};

/// A rope over two pulleys. Setting its motor also switches it on.
class PhPulleyJoint : public PhJointOf<PhPulleyJointDesc> {
public:
    virtual void setMotor(const PhMotorDesc& motor) = 0;
    virtual PhMotorDesc getMotor() const = 0;
    virtual void setFlags(PhPulleyFlags flags) = 0;
    virtual PhPulleyFlags getFlags() const = 0;

protected:
    ~PhPulleyJoint() = default;
};

/// Each of its six freedoms is locked, limited or free, and may be driven.
class PhD6Joint : public PhJointOf<PhD6JointDesc> {
public:
    virtual void setDrivePosition(const PhVec3& position) = 0;
    virtual void setDriveOrientation(const PhQuat& orientation) = 0;
    virtual void setDriveLinearVelocity(const PhVec3& velocity) = 0;
    virtual void setDriveAngularVelocity(const PhVec3& velocity) = 0;

protected:
    ~PhD6Joint() = default;
};

}  // namespace ph

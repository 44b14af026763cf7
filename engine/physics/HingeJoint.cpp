/*
 * Implements a joint about one axis on top of the physics library's revolute joint. The base class
 * decides when the joint is made, stretched or given its settings, and calls the overrides here to
 * do it. Settings are kept in degrees and newton-metres, and are converted to radians and impulses
 * only on their way to the library. GetGrip, StretchAnchors and ApplySettings need a living
 * physics joint, while the angle and velocity getters give 0 without one.
 */
#include "engine/physics/HingeJoint.h"

#include "engine/object/DefineTransfer.h"
#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/PhysicsManager.h"
#include "physics/api/PhScene.h"
#include "physics/api/joints/PhJointKinds.h"

namespace vexil {
namespace {

constexpr float kRadiansPerDegree = ph::kPi / 180;
/// Of its way back to the target, a spring of the physics library takes this much into account.
constexpr float kCorrectedShare = 0.7f;

/// A value that is not a number becomes 0.
void KeepWithin(float& value, float low, float high) {
    // std::clamp would let a value that is not a number through. The 0 that replaces it is clamped
    // as well, so with a low of 10 the result is 10.
    value = std::clamp(std::isnan(value) ? 0 : value, low, high);
}

// The cast holds because CreatePhysicsJoint makes no other kind of joint.
ph::PhRevoluteJoint& AsHinge(ph::PhJoint& joint) {
    return *joint.as<ph::PhRevoluteJoint>();
}

}  // namespace

template <class TransferFunction>
void JointLimits::Transfer(TransferFunction& transfer) {
    transfer.Transfer(min, "min");
    transfer.Transfer(max, "max");
    transfer.Transfer(minBounce, "minBounce");
    transfer.Transfer(maxBounce, "maxBounce");
}

template <class TransferFunction>
void JointMotor::Transfer(TransferFunction& transfer) {
    transfer.Transfer(targetVelocity, "targetVelocity");
    transfer.Transfer(force, "force");
    transfer.Transfer(freeSpin, "freeSpin");
    transfer.Align();
}

template <class TransferFunction>
void JointSpring::Transfer(TransferFunction& transfer) {
    transfer.Transfer(spring, "spring");
    transfer.Transfer(damper, "damper");
    transfer.Transfer(targetPosition, "targetPosition");
}

template <class TransferFunction>
void HingeJoint::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_UseLimits, "m_UseLimits");
    transfer.Transfer(m_UseMotor, "m_UseMotor");
    transfer.Transfer(m_UseSpring, "m_UseSpring");
    // Three bools come before this, and the structs after it start with floats.
    transfer.Align();
    transfer.Transfer(m_Limits, "m_Limits");
    transfer.Transfer(m_Motor, "m_Motor");
    transfer.Transfer(m_Spring, "m_Spring");
}
VEXIL_DEFINE_TRANSFER(HingeJoint)

void HingeJoint::CheckConsistency() {
    constexpr float kHalfTurn = 180;
    constexpr float kHuge = 1e12f;

    Super::CheckConsistency();
    KeepWithin(m_Limits.min, -kHalfTurn, kHalfTurn);
    // The lower limit has to be settled first, as it bounds the upper one: 30 and 10 become 30 and
    // 30.
    KeepWithin(m_Limits.max, m_Limits.min, kHalfTurn);
    KeepWithin(m_Limits.minBounce, 0, 1);
    KeepWithin(m_Limits.maxBounce, 0, 1);
    KeepWithin(m_Motor.targetVelocity, -kHuge, kHuge);
    KeepWithin(m_Spring.targetPosition, -kHalfTurn, kHalfTurn);
    for (float* strength : {&m_Motor.force, &m_Spring.spring, &m_Spring.damper}) KeepWithin(*strength, 0, kHuge);
}

float HingeJoint::GetAngle() const {
    return GetPhysicsJoint() ? AsHinge(*GetPhysicsJoint()).getAngle() / kRadiansPerDegree : 0;
}

Joint::Grip HingeJoint::GetGrip() const {
    ph::PhRevoluteJointDesc desc;
    AsHinge(*GetPhysicsJoint()).saveToDesc(desc);
    return {desc.localAnchor, desc.localAxis, desc.localNormal};
}

float HingeJoint::GetVelocity() const {
    return GetPhysicsJoint() ? AsHinge(*GetPhysicsJoint()).getVelocity() / kRadiansPerDegree : 0;
}

// Each anchor is scaled in the space of its own body: (0, 2, 0) with a factor of (1, 1.5, 1)
// becomes (0, 3, 0). The joint is loaded again only if an anchor has really moved, so one at the
// origin is left undisturbed.
void HingeJoint::StretchAnchors(const OfBodies& factors) {
    ph::PhRevoluteJoint& hinge = AsHinge(*GetPhysicsJoint());
    ph::PhRevoluteJointDesc desc;
    hinge.saveToDesc(desc);
    const auto before = desc.localAnchor;
    for (const int side : {0, 1}) {
        desc.localAnchor[side] = ToPhysics(Scale(FromPhysics(desc.localAnchor[side]), factors[side]));
    }
    if (desc.localAnchor != before) hinge.loadFromDesc(desc);
}

// Describe fills in a joint as the bodies stand now. A former grip then replaces its anchors, axes
// and normals, so that the angle is still measured from the old position of rest.
ph::PhJoint* HingeJoint::CreatePhysicsJoint(const Grip* formerGrip) const {
    ph::PhRevoluteJointDesc desc;
    Describe(desc);
    if (formerGrip) {
        desc.localAnchor = formerGrip->anchor;
        desc.localAxis = formerGrip->axis;
        desc.localNormal = formerGrip->normal;
    }
    return GetPhysicsManager().GetScene().createJoint(desc);
}

void HingeJoint::ApplySettings(float stepSeconds) {
    ph::PhRevoluteJoint& hinge = AsHinge(*GetPhysicsJoint());
    // These switch on what they set, and to switch it off again would cost the joint the strength that it has gathered.
    if (m_UseLimits) {
        hinge.setLimits({{m_Limits.min * kRadiansPerDegree, m_Limits.minBounce},
                         {m_Limits.max * kRadiansPerDegree, m_Limits.maxBounce}});
    }
    if (m_UseMotor) {
        // The motor's strength is given for one step: 50 newton-metres over 0.02 seconds are an
        // impulse of 1.
        hinge.setMotor(
            {m_Motor.targetVelocity * kRadiansPerDegree, ToImpulse(m_Motor.force, stepSeconds), m_Motor.freeSpin});
    }
    // Dividing makes up for the share that the library leaves out: a spring of 7 is passed as 10,
    // of which 0.7 is 7 again.
    hinge.setSpring({m_Spring.spring / kCorrectedShare, m_Spring.damper, m_Spring.targetPosition * kRadiansPerDegree});

    // The flags have to come last. The spring is set even when it is not in use, and setting it
    // switches it on, which only this undoes.
    ph::PhRevoluteFlags flags;
    flags.set(ph::PhRevoluteFlag::kLimit, m_UseLimits);
    flags.set(ph::PhRevoluteFlag::kMotor, m_UseMotor);
    flags.set(ph::PhRevoluteFlag::kSpring, m_UseSpring);
    hinge.setFlags(flags);
}

}  // namespace vexil

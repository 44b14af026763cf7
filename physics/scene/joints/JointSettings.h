#pragma once

// What each kind of joint can be told. The core keeps these records as the public descriptors bring them.
//
// Angles are in radians. A joint's angle, and the speed of its motor, are those of side 0 relative to side 1. Whatever
// limits a force limits the impulse of one substep.

#include <array>

#include "physics/dynamics/DynD6Joint.h"
#include "physics/scene/SpringDesc.h"

namespace ph {

enum class PhJointType : uint32_t {
    kPrismatic = 0,
    kRevolute = 1,
    kCylindrical = 2,
    kSpherical = 3,
    kPointOnLine = 4,
    kPointInPlane = 5,
    kDistance = 6,
    kPulley = 7,
    kFixed = 8,
    kD6 = 9,
};

enum class PhJointState : uint32_t {
    kUnbound = 0,  ///< Not simulated yet.
    kSimulating = 1,
    kBroken = 2,  ///< For good: it was overloaded, or lost an actor.
};

enum class PhJointFlag : uint32_t {
    kCollisionEnabled = 0x1,  ///< The two actors still collide with each other.
    kVisualization = 0x2,
};
using PhJointFlags = PhFlags<PhJointFlag>;

/// What is put right by force after a substep, if the solver has left the joint too far out.
enum class PhProjectionMode : uint32_t { kNone = 0, kPose = 1, kPosition = 2 };

/// How strong a joint is and how it is solved.
struct CommonJointSettings {
    float maxForce = kMaxFloat;  ///< The joint breaks when it needs this much; `kMaxFloat` never does.
    float maxTorque = kMaxFloat;
    float solverExtrapolationFactor = 1;  ///< Above 1 stiffens revolute, spherical and D6 joints; below 1 calms them.
    bool useAccelerationSpring = false;   ///< The springs of those kinds' limits and drives ignore the masses.
    PhJointFlags jointFlags = PhJointFlag::kVisualization;

    bool operator==(const CommonJointSettings&) const = default;
};

struct PhJointLimitDesc {
    float value = 0;
    float restitution = 0;
    float hardness = 1;  ///< Is kept, and has no effect.

    bool isValid() const { return restitution >= 0 && restitution <= 1 && hardness >= 0 && hardness <= 1; }
    bool operator==(const PhJointLimitDesc&) const = default;
};

/// Equal values lock the joint at that angle.
struct PhJointLimitPairDesc {
    PhJointLimitDesc low{};
    PhJointLimitDesc high{};

    bool isValid() const { return low.isValid() && high.isValid() && low.value <= high.value; }
    bool operator==(const PhJointLimitPairDesc&) const = default;
};

struct PhMotorDesc {
    float velTarget = kMaxFloat;
    float maxForce = 0;
    bool freeSpin = false;  ///< Never brakes a joint that runs faster than the target.

    bool operator==(const PhMotorDesc&) const = default;
};

/// For the kinds that their frames describe fully.
struct NoJointSettings {
    bool operator==(const NoJointSettings&) const = default;
};

inline constexpr float kDefaultProjectionAngle = 0.0872f;

enum class PhRevoluteFlag : uint32_t { kLimit = 0x1, kMotor = 0x2, kSpring = 0x4 };
using PhRevoluteFlags = PhFlags<PhRevoluteFlag>;

struct RevoluteSettings {
    PhJointLimitPairDesc limit{};
    PhMotorDesc motor{};
    PhSpringDesc spring{};  ///< Acts only while the motor does not.
    float projectionDistance = 1;
    float projectionAngle = kDefaultProjectionAngle;
    PhRevoluteFlags flags{};
    PhProjectionMode projectionMode = PhProjectionMode::kNone;

    bool operator==(const RevoluteSettings&) const = default;
};

enum class PhSphericalFlag : uint32_t {
    kTwistLimit = 0x1,
    kSwingLimit = 0x2,
    kTwistSpring = 0x4,
    kSwingSpring = 0x8,
    kJointSpring = 0x10,     ///< A spring holds the anchors together, instead of a lock.
    kSidewaysSpring = 0x20,  ///< That spring also damps motion across the gap.
};
using PhSphericalFlags = PhFlags<PhSphericalFlag>;

struct SphericalSettings {
    PhVec3 swingAxis = kAxisZ;  ///< The middle of the cone, along side 0's normal, binormal and axis.
    float projectionDistance = 1;
    PhJointLimitPairDesc twistLimit{};
    PhJointLimitDesc swingLimit{};  ///< Half the angle of the cone.
    PhSpringDesc twistSpring{};     ///< Its target is the twist of side 1 relative to side 0.
    PhSpringDesc swingSpring{};     ///< These two have no target.
    PhSpringDesc jointSpring{};
    PhSphericalFlags flags{};
    PhProjectionMode projectionMode = PhProjectionMode::kNone;  ///< Only ever moves the position.

    bool operator==(const SphericalSettings&) const = default;
};

enum class PhDistanceFlag : uint32_t { kMaximum = 0x1, kMinimum = 0x2, kSpring = 0x4 };

/// The bounds give by the default skin width.
struct DistanceSettings {
    float maxDistance = 0;
    float minDistance = 0;
    PhSpringDesc spring{};  ///< Softens the bounds; it has no target.
    PhFlags<PhDistanceFlag> flags{};

    bool operator==(const DistanceSettings&) const = default;
};

enum class PhPulleyFlag : uint32_t {
    kRigid = 0x1,  ///< The rope also pushes.
    kMotor = 0x2,
};
using PhPulleyFlags = PhFlags<PhPulleyFlag>;

/// Each anchor hangs from a pulley that is fixed in the world.
struct PulleySettings {
    std::array<PhVec3, 2> pulley{};
    float distance = 0;   ///< The most that side 0's length plus `ratio` times side 1's may be.
    float stiffness = 1;  ///< Scales how fast a stretch is taken back.
    float ratio = 1;      ///< The rope pulls side 1 this many times as hard.
    PhPulleyFlags flags{};
    PhMotorDesc motor{};  ///< A positive speed winds side 0 up.

    bool operator==(const PulleySettings&) const = default;
};

enum class PhD6Motion : uint32_t { kLocked = 0, kLimited = 1, kFree = 2 };

enum class PhD6Flag : uint32_t {
    kSlerpDrive = 0x1,  ///< `orientationDrive` replaces the swing and twist drives, unless a rotation is locked.
    kGear = 0x2,
};

using PhSoftLimitDesc = DynD6Limit;
using PhDriveDesc = DynD6Drive;
using PhDriveType = DynD6DriveBit;

struct PhSoftLimitPairDesc {
    PhSoftLimitDesc low{};
    PhSoftLimitDesc high{};

    bool operator==(const PhSoftLimitPairDesc&) const = default;
};

/// Here x is the joint's axis and y its normal. Twist turns about x, swing 1 about y and swing 2 about z. Limits and
/// targets are those of side 1 relative to side 0, except for the angular velocity.
struct D6Settings {
    PhD6Motion xMotion = PhD6Motion::kFree;
    PhD6Motion yMotion = PhD6Motion::kFree;
    PhD6Motion zMotion = PhD6Motion::kFree;
    PhD6Motion swing1Motion = PhD6Motion::kFree;
    PhD6Motion swing2Motion = PhD6Motion::kFree;
    PhD6Motion twistMotion = PhD6Motion::kFree;
    PhSoftLimitDesc linearLimit{};  ///< A radius, over all limited axes together.
    PhSoftLimitDesc swing1Limit{};
    PhSoftLimitDesc swing2Limit{};
    PhSoftLimitPairDesc twistLimit{};
    PhDriveDesc xDrive{};
    PhDriveDesc yDrive{};
    PhDriveDesc zDrive{};
    PhDriveDesc swingDrive{};
    PhDriveDesc twistDrive{};
    PhDriveDesc orientationDrive{};
    PhVec3 drivePosition{};
    PhQuat driveOrientation{};
    PhVec3 driveLinearVelocity{};
    PhVec3 driveAngularVelocity{};
    PhProjectionMode projectionMode = PhProjectionMode::kNone;
    float projectionDistance = 1;
    float projectionAngle = kDefaultProjectionAngle;
    float ratio = 1;  ///< Of the gear: side 1 twists this many times as fast as side 0.
    PhFlags<PhD6Flag> flags{};

    bool operator==(const D6Settings&) const = default;
};

}  // namespace ph

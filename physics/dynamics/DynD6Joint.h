#pragma once

// The six-degree-of-freedom joint. Each freedom of frame 1 relative to frame 0 is free, limited or locked, and may be
// driven. Twist is the rotation about x; swing 1 and swing 2 are those about y and z.

#include <array>
#include <cfloat>
#include <cstdint>

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/Flags.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

enum class DynD6Motion : uint8_t { kFree = 0, kLimited = 1, kLocked = 2 };

enum class DynD6DriveBit : uint32_t { kPosition = 1, kVelocity = 2 };

/// Hard unless it has a spring.
struct DynD6Limit {
    float value = 0;  ///< Metres or radians.
    float restitution = 0;
    float spring = 0;
    float damping = 0;

    bool operator==(const DynD6Limit&) const = default;
};

/// A position drive works through its spring and damper; a pure velocity drive is rigid.
struct DynD6Drive {
    PhFlags<DynD6DriveBit> type{};
    float spring = 0;
    float damping = 0;
    float forceLimit = FLT_MAX;  ///< The largest impulse of one step.

    bool operator==(const DynD6Drive&) const = default;
};

struct DynD6JointDesc {
    /// Indices into `motions`, `limits` and `drives`. The linear freedoms and their drives are 0, 1 and 2.
    enum Freedom { kTwist = 3, kSwing1 = 4, kSwing2 = 5 };
    enum Limit { kLinearLimit, kSwing1Limit, kSwing2Limit, kTwistUpperLimit, kTwistLowerLimit };
    enum Drive { kTwistDrive = 3, kSwingDrive = 4, kSlerpDrive = 5 };

    DynHandle atom0 = kDynNoHandle;  ///< At least one of the two must be given.
    DynHandle atom1 = kDynNoHandle;
    PhPose frame0{};  ///< In its atom's frame, or in the world without that atom.
    PhPose frame1{};
    std::array<DynD6Motion, 6> motions{};
    float maxForce = 0;  ///< The impulse at which a linear row gives way, and marks the joint broken.
    float maxTorque = 0;
    float solverExtrapolationFactor = 1;  ///< Over-relaxes the joint's rows.
    float dominance0 = 1;                 ///< Zero: the joint does not push this side.
    float dominance1 = 1;
    float gearRatio = 0;  ///< Unless 0, side 1 twists this many times as fast as side 0.
    bool breakable = false;
    bool useAccelerationSpring = false;  ///< Springs and dampers act as if every mass were 1.
    bool sphericalLinearLimit = false;   ///< A linear limit on all three axes also resists sideways motion.
    std::array<DynD6Limit, 5> limits{};
    /// The slerp drive turns all three angular freedoms at once. It replaces the other two unless one is locked.
    std::array<DynD6Drive, 6> drives{};
    PhPose drivePose{};             ///< Of frame 1 in frame 0.
    PhVec3 driveLinearVelocity{};   ///< Of side 1 relative to side 0.
    PhVec3 driveAngularVelocity{};  ///< Of side 0 relative to side 1.
};

DynHandle DynD6JointCreate(DynHandle context, const DynD6JointDesc& desc);
void DynD6JointDestroy(DynHandle joint);

enum class DynD6Vec : uint32_t { kFrame0 = 0, kFrame1 = 1, kDrivePose = 12 };

enum class DynD6VecPair : uint32_t {
    kDriveVelocity = 13,
    kForceAndTorque = 14,  ///< Read only: the impulses that the last solve applied to side 0.
};

enum class DynD6Int : uint32_t {
    kMotions = 2,  ///< Two bits for each entry, from bit 0 upward; like the next one.
    kDriveTypes = 3,
    kBreakable = 17,
    kUseAccelerationSpring = 19,
    kSphericalLinearLimit = 20,
    kBroken = 21,  ///< Read only: a row other than a velocity drive reached a threshold in the last solve.
};

enum class DynD6Float : uint32_t {
    kGearRatio = 11,
    kMaxForce = 15,
    kMaxTorque = 16,
    kSolverExtrapolationFactor = 18,
    kDominance0 = 22,
    kDominance1 = 23,
};

struct DynVecPair {
    PhVec3 linear{};
    PhVec3 angular{};
};

void DynD6JointSetVec(DynHandle joint, DynD6Vec property, const PhPose& value);
void DynD6JointSetVecPair(DynHandle joint, DynD6VecPair property, const DynVecPair& value);
DynVecPair DynD6JointGetVecPair(DynHandle joint, DynD6VecPair property);
void DynD6JointSetInt(DynHandle joint, DynD6Int property, uint32_t value);
uint32_t DynD6JointGetInt(DynHandle joint, DynD6Int property);
void DynD6JointSetFloat(DynHandle joint, DynD6Float property, float value);

}  // namespace ph

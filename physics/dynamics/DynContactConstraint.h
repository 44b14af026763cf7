#pragma once

// Single contact points: those that the caller creates, and those that contact managers hand out.

#include <cfloat>
#include <cstdint>

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

/// Everything that describes one contact point to the solver. Vectors are in the contact frame, whose x axis is the
/// normal and points from side 1 towards side 0.
struct DynContactProperties {
    PhPose frame0{};          ///< The contact frame in atom 0's frame, or in the world without that atom.
    PhPose frame1{};          ///< The same for side 1; only its position is used.
    PhVec3 positionError{};   ///< Separation (negative: too deep), then drift along the two tangents.
    PhVec3 targetVelocity{};  ///< Only the normal component is used.
    float minImpulse = 0;
    float maxImpulse = FLT_MAX;
    float staticFriction = 0;
    float staticFrictionV = 0;  ///< Along the frame's z axis, when `anisotropic`.
    float dynamicFriction = 0;
    float dynamicFrictionV = 0;
    float restitution = 0;
    bool anisotropic = false;
    bool accumulateImpulses = false;  ///< Keep the impulse for `DynContactVec::kImpulse`.
    float dominance0 = 1;             ///< Zero: the contact does not push this side.
    float dominance1 = 1;
};

struct DynContactConstraintDesc : DynContactProperties {
    DynHandle atom0 = kDynNoHandle;  ///< At least one of the two must be given.
    DynHandle atom1 = kDynNoHandle;
};

DynHandle DynContactConstraintCreate(DynHandle context, const DynContactConstraintDesc& desc);

/// Releases a constraint, or takes a manager's modifiable contact out of this step.
void DynContactConstraintDestroy(DynHandle constraint);

/// Whether the handle still names a contact. A manager's contacts go when it is deactivated. Reports nothing.
bool DynContactConstraintExists(DynHandle constraint);

enum class DynContactPose : uint32_t { kFrame0 = 0, kFrame1 = 1 };

enum class DynContactVec : uint32_t {
    kPositionError = 2,
    kTargetVelocity = 3,
    kImpulse = 4,  ///< Read only: what the last solve applied to side 0, in N·s.
};

enum class DynContactFloat : uint32_t {
    kMinImpulse = 5,
    kMaxImpulse = 6,
    kStaticFriction = 7,
    kStaticFrictionV = 8,
    kDynamicFriction = 9,
    kDynamicFrictionV = 10,
    kRestitution = 11,
    kDominance0 = 16,
    kDominance1 = 17,
};

enum class DynContactInt : uint32_t {
    kAnisotropic = 12,
    kAccumulateImpulses = 13,
    kFeature0 = 14,  ///< Read only; 0 except for a manager's contacts.
    kFeature1 = 15,
};

PhPose DynContactConstraintGetPose(DynHandle constraint, DynContactPose property);
PhVec3 DynContactConstraintGetVec(DynHandle constraint, DynContactVec property);
float DynContactConstraintGetFloat(DynHandle constraint, DynContactFloat property);
uint32_t DynContactConstraintGetInt(DynHandle constraint, DynContactInt property);

void DynContactConstraintSetPose(DynHandle constraint, DynContactPose property, const PhPose& value);
void DynContactConstraintSetVec(DynHandle constraint, DynContactVec property, const PhVec3& value);
void DynContactConstraintSetFloat(DynHandle constraint, DynContactFloat property, float value);
void DynContactConstraintSetInt(DynHandle constraint, DynContactInt property, uint32_t value);

}  // namespace ph

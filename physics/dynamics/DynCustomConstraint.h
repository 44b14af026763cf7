#pragma once

// Custom constraints: one solver row each, with its own error, target, limits and spring.

#include <cfloat>
#include <cstdint>

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/math/Vec3.h"

namespace ph {

enum class DynCustomKind : uint32_t {
    kNone = 0,     ///< Makes no row.
    kLinear = 1,   ///< Restricts the relative motion of two anchors along an axis.
    kAngular = 2,  ///< Restricts the relative rotation about an axis.
    kHinge = 3,    ///< The same, for atoms that are held together at their anchors.
};

/// The share of its last push from which a spring starts, unless its owner wants another.
inline constexpr float kDynSpringStart = 0.5f;

/// Which of a row's sums is read back.
enum class DynImpulseSelect : uint32_t {
    kVelocityOnly = 0,  ///< What the row would have applied without its position error and its limits.
    kApplied = 1,
};

/// Anchors and axes are in their atom's frame, or in the world without that atom. Errors and velocities are those of
/// side 0 relative to side 1.
struct DynCustomConstraintDesc {
    DynCustomKind kind = DynCustomKind::kNone;
    DynHandle atom0 = kDynNoHandle;  ///< At least one of the two must be given.
    DynHandle atom1 = kDynNoHandle;
    PhVec3 anchor0{};
    PhVec3 anchor1{};
    PhVec3 axis0{};
    PhVec3 axis1{};
    float positionError = 0;
    float targetVelocity = 0;
    float minImpulse = 0;
    float maxImpulse = 0;
    float spring = FLT_MAX;  ///< Stiffness; `FLT_MAX` without damping makes the row rigid.
    float damping = 0;
    float springStart = kDynSpringStart;
    bool carriesLoad = false;        ///< It then starts each solve from what it applied in the last one.
    bool accumulateImpulse = false;  ///< Keep the impulse for `DynCustomFloat::kImpulse`.
    DynImpulseSelect impulseSelect = DynImpulseSelect::kVelocityOnly;
    float dominance0 = 1;  ///< Zero: the row does not push this side.
    float dominance1 = 1;
};

DynHandle DynCustomConstraintCreate(DynHandle context, const DynCustomConstraintDesc& desc);
void DynCustomConstraintDestroy(DynHandle constraint);

enum class DynCustomVec : uint32_t { kAnchor0 = 0, kAnchor1 = 1, kAxis0 = 2, kAxis1 = 3 };

enum class DynCustomFloat : uint32_t {
    kPositionError = 4,
    kTargetVelocity = 5,
    kMinImpulse = 6,
    kMaxImpulse = 7,
    kImpulse = 8,  ///< Read only: the impulse of the last solve, clamped to the limits.
    kSpring = 9,
    kDamping = 10,
    kDominance0 = 12,
    kDominance1 = 13,
    kSpringStart = 14,
};

DynCustomKind DynCustomConstraintGetKind(DynHandle constraint);
float DynCustomConstraintGetFloat(DynHandle constraint, DynCustomFloat property);
void DynCustomConstraintSetFloat(DynHandle constraint, DynCustomFloat property, float value);
void DynCustomConstraintSetVec(DynHandle constraint, DynCustomVec property, const PhVec3& value);

}  // namespace ph

#pragma once

// Atoms: the rigid bodies of the low-level layer. An atom's frame is its centre of mass, along its principal axes.

#include <cfloat>
#include <cstdint>
#include <optional>

#include "physics/dynamics/DynHandle.h"
#include "physics/foundation/math/Pose.h"

namespace ph {

/// Zero means immovable.
struct DynInverseMass {
    float mass = 0;
    PhVec3 inertia{};  ///< Diagonal, in the atom's frame.
};

/// In world space: m/s and rad/s.
struct DynVelocity {
    PhVec3 linear{};
    PhVec3 angular{};
};

/// Applied at every step, in world space: m/s² and rad/s². Gravity goes here.
struct DynAcceleration {
    PhVec3 linear{};
    PhVec3 angular{};
};

/// The share of its velocity that an atom loses per second.
struct DynDamping {
    float linear = 0;
    float angular = 0;
};

struct DynSpeedLimits {
    float linear = FLT_MAX;
    float angular = FLT_MAX;
};

struct DynAtomState {
    PhPose pose{};
    DynVelocity velocity{};
};

struct DynAtomDesc {
    PhPose pose{};
    DynVelocity velocity{};
    DynAcceleration acceleration{};
    DynInverseMass inverseMass{};
    DynSpeedLimits speedLimits{};
    DynDamping damping{};
    uint32_t solverIterationCount = 4;       ///< An island gets the largest of its atoms, or more.
    float contactReportThreshold = FLT_MAX;  ///< Impulse, N·s, above which a pair with this atom is listed.
};

/// Creates an atom, asleep; `kDynNoHandle` when the context is full.
DynHandle DynAtomCreate(DynHandle context, const DynAtomDesc& desc);

/// Releases an atom. Its body shapes, managers and constraints must be gone.
void DynAtomDestroy(DynHandle atom);

/// Corrects where the last step has taken an atom. For one that is put elsewhere on purpose, `before` is the pose from
/// which it comes, as its present spread of mass would have it: a new spread alone is no motion.
void DynAtomSetPose(DynHandle atom, const PhPose& pose, const std::optional<PhPose>& before = {});

/// What changes the pose of an atom at once.
enum class DynShift {
    kBody,  ///< The body is put elsewhere. A mere tilt or lift slides on nothing.
    kMass,  ///< Its mass is spread differently, and its shapes stay where they are.
};

/// For an atom that is put elsewhere on purpose, and not just corrected: friction will hold it there, and not draw it
/// back to where it held it before.
void DynAtomHoldAt(DynHandle atom, const PhPose& formerPose, const PhPose& newPose, DynShift shift);

/// The type of the value selects the property.
void DynAtomSetVec(DynHandle atom, const DynInverseMass& value);
void DynAtomSetVec(DynHandle atom, const DynVelocity& value);
void DynAtomSetVec(DynHandle atom, const DynAcceleration& value);
void DynAtomSetVec(DynHandle atom, const DynDamping& value);
void DynAtomSetVec(DynHandle atom, const DynSpeedLimits& value);
void DynAtomSetVec(DynHandle atom, const DynAtomState& value);

void DynAtomGetVec(DynHandle atom, DynInverseMass& value);
void DynAtomGetVec(DynHandle atom, DynVelocity& value);
void DynAtomGetVec(DynHandle atom, DynAcceleration& value);
void DynAtomGetVec(DynHandle atom, DynDamping& value);
void DynAtomGetVec(DynHandle atom, DynSpeedLimits& value);
void DynAtomGetVec(DynHandle atom, DynAtomState& value);

/// Starts loading the state of an atom, for a caller who will ask for it soon.
void DynAtomPrefetchState(DynHandle atom);

enum class DynAtomInt : uint32_t {
    kAwake = 6,           ///< Only awake atoms move. To its neighbours a sleeping one is part of the static world.
    kSleepRequested = 7,  ///< An island whose atoms all ask for sleep is left as it is.
    kSolverIterationCount = 8,
    kCcdActive = 9,     ///< Keeps the rotation of one step just under a quarter turn, so that it can be swept.
    kFrozenTurns = 10,  ///< Bits 0 to 2: it cannot turn about x, y and z of the world, as if bearings held it.
};

enum class DynAtomFloat : uint32_t { kContactReportThreshold = 11 };

void DynAtomSetInt(DynHandle atom, DynAtomInt property, uint32_t value);
void DynAtomSetFloat(DynHandle atom, DynAtomFloat property, float value);

/// Whether the last step left an awake atom as it was, since all of its island had asked for sleep.
bool DynAtomWasLeft(DynHandle atom);

}  // namespace ph

#pragma once

#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/broadphase/SimVolumeSet.h"
#include "physics/dynamics/constraints/SimConstraintList.h"
#include "physics/dynamics/context/SimObject.h"
#include "physics/dynamics/solver/SimSolverBody.h"
#include "physics/dynamics/solver/rows/SimRowContext.h"
#include "physics/foundation/LowPrefetch.h"

namespace ph {

/// A rigid body: its state, its mass, and how both change in a step.
class SimBodyAtom : public SimObject<DynObjectType::kAtom> {
public:
    /// Its place in its island, while it is awake.
    struct IslandFields {
        SimBodyAtom* next = nullptr;
        SimBodyAtom* last = nullptr;  ///< Of a root only, as is `size`.
        uint32_t size = 0;
        SimSolverBody* solverBody = nullptr;  ///< Valid while the island is being solved; null for a lone atom.
    };

    using SimObject::SimObject;

    void init(const DynAtomDesc& desc);

    const PhPose& getPose() const { return pose; }
    const PhMat34& getFrame() const { return frame; }  ///< The pose as a matrix.
    SimStamp getPoseStamp() const { return changes.poseStamps[getIndex()]; }
    /// Corrects where the last step has taken it.
    void setPose(const PhPose& newPose) { putFrom(pose, newPose); }
    /// The same for an atom that is put elsewhere on purpose. It has come from `before`, and its mass may also have
    /// been spread differently since.
    void put(const PhPose& before, const PhPose& newPose);
    /// Whether that was since the last step.
    bool wasPut() const { return putStamp == changes.dynamicsStamp; }

    /// How far it went and turned in the last step and by being put elsewhere since. Zero at rest.
    DynVelocity getLastMotion() const { return hasJustMoved() ? lastMotion : DynVelocity(); }

    /// To be called when it has been tied to another atom, or is no longer.
    void invalidateIslands() const { changes.islandsAreStale = true; }

    void prefetchState() const { LowPrefetch(&velocity, &frame); }

    DynSpeedLimits getMaxVelocity() const;
    void setMaxVelocity(const DynSpeedLimits& limits);

    /// Applies acceleration, damping and the speed limits.
    void updateVelocity(const SimStepSettings& step);
    /// What its angular velocity would then be if the torque had met this inverse inertia.
    PhVec3 getSpinIfHarderToTurn(const PhVec3& inverseInertia, float dt) const;
    const PhVec3& getSpinBeforeForces() const { return spinBeforeForces; }
    /// Whether its push matters beside this speed. An atom frozen along an axis, or that fell asleep, has a tiny one.
    bool isPushedLike(const PhVec3& speed) const { return push.lengthSquared() * 100 > speed.lengthSquared(); }

    /// Advances the pose with the given velocity, which need not be the atom's own. The stamp and the volumes are
    /// touched only if the pose comes out different.
    void integrate(const DynVelocity& motion, float dt, LowBitMap& changedVolumes);

    /// To be called when that has parted it at once from something. On such a way it could not have got into anything,
    /// so only that of its own velocity counts.
    void forgetParting(float dt) { lastMotion = {velocity.linear * dt, velocity.angular * dt}; }

    DynAcceleration acceleration;
    DynDamping damping;
    DynInverseMass inverseMass;
    float solvedInverseMass = 0;  ///< The one that the last solve used; see `SimLoadBearing`.
    PhVec3 givenBack;             ///< The speed that it got from there.
    PhVec3 gain;                  ///< Of its speed in the last step, if it has a joint; 0 if a user or script moved it.
    PhVec3 push;                  ///< The speed that was added since then; see `isPushedLike`.
    uint32_t solverIterationCount = 0;
    float contactReportThreshold = 0;
    bool awake = false;  ///< Changed through `SimIslands`, as is the next.
    bool sleepRequested = false;
    bool ccdActive = false;
    uint8_t frozenTurns = 0;  ///< See `DynAtomInt::kFrozenTurns`.

    IslandFields island;
    SimConstraintList constraints;
    SimVolumeSet volumes;  ///< Those of all its body shapes.
    SimConstraintList managers;
    DynVelocity velocity;  ///< Next to the pose, as the two are read together.

private:
    void putFrom(const PhPose& before, const PhPose& newPose);
    bool hasJustMoved() const { return getPoseStamp() == changes.dynamicsStamp; }
    void moveTo(const PhPose& newPose, LowBitMap& changedVolumes);
    PhQuat rotationOver(PhVec3 angularVelocity, float dt) const;
    void stopFrozenTurns(PhVec3& spin, const PhVec3& localInverseInertia) const;

    PhVec3 spinBeforeForces;
    PhPose pose;
    PhMat34 frame;
    DynVelocity lastMotion;
    SimStamp putStamp = 0;  ///< Of the step after which it was last put elsewhere.
    float maxLinearSpeedSquared = 0;
    float maxAngularSpeedSquared = 0;
};

inline constexpr PhPose kSimWorldPose;
inline constexpr PhMat34 kSimWorldFrame;

/// The pose of one side of a constraint, where null stands for the static world.
inline const PhPose& SimPoseOf(const SimBodyAtom* atom) {
    return atom ? atom->getPose() : kSimWorldPose;
}

inline const PhMat34& SimFrameOf(const SimBodyAtom* atom) {
    return atom ? atom->getFrame() : kSimWorldFrame;
}

}  // namespace ph

#pragma once

#include <memory>

#include "physics/dynamics/DynAtom.h"
#include "physics/dynamics/bodies/SimTow.h"
#include "physics/dynamics/bodies/SimTrail.h"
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
        SimTow* tow = nullptr;                ///< How joints see it; null for what moves as its velocity says.
        SimBodyAtom* tower = nullptr;         ///< The one that has it in tow, over any number of joints.
        SimBodyAtom* nextTowed = nullptr;     ///< While those are being found.
    };

    using SimObject::SimObject;

    void init(const DynAtomDesc& desc);

    const PhPose& getPose() const { return pose; }
    const PhMat34& getFrame() const { return frame; }  ///< The pose as a matrix.
    SimStamp getPoseStamp() const { return changes.poseStamps[getIndex()]; }
    /// See `DynAtomSetPose`.
    void setPose(const PhPose& newPose, const PhVec3& ownWay, const PhPose& before);

    /// How far the last step took and turned it, and how far it was put since. Zero for what rests, and for a platform
    /// that was put elsewhere.
    DynVelocity getLastMotion() const { return hasJustMoved() ? lastMotion : DynVelocity(); }

    /// Whether it moves only by being put elsewhere. What has a mass is held by it, and a belt that is set back moves
    /// on with a velocity of its own.
    bool isMovedByScript() const {
        return inverseMass.mass == 0 && velocity.linear.isZero() && velocity.angular.isZero();
    }

    /// Whether it has been put elsewhere since the last step. A shift that is shorter than the way of that step only
    /// corrects it: an axis is frozen, say, or a script keeps the body within bounds.
    bool wasPutElsewhere() const { return wasPut && hasJustMoved(); }

    /// Whether it was put about as far a moment before. Then it may be on its way, even if that is far.
    bool isPutOn() const { return goesOn; }

    /// Where it was before it was put where it is, if that was since the last step; else null.
    const PhPose* getFormerPose() const { return putStamp == changes.dynamicsStamp ? &formerPose : nullptr; }

    /// How far it was put elsewhere in a step. Only the latest such way is known.
    PhVec3 getShiftIn(SimStamp step) const { return putStamp == step ? putShift : PhVec3(); }
    /// How much of that it has gone by itself, and not as a part of what it stands on.
    PhVec3 getOwnWayIn(SimStamp step) const { return putStamp == step ? putOwnWay : PhVec3(); }

    /// Where a script has lately put it, if it has no mass.
    const SimTrail& getTrail() const { return trail; }

    void setHold(DynHold newHold);

    /// To be called in every step, once the stamp is that of the step.
    void updateTow(float inverseDt);
    /// Whether it has a mass, and yet takes along what hangs on it as a platform would.
    bool isTower() const { return island.tow && hold != DynHold::kNone && inverseMass.mass != 0; }
    /// To be called for a tower once that is known of all bodies of its island. What is towed does not push it: a car
    /// would be driven ever faster by the wheels that touch its sides.
    void findTowed();
    bool isTowedBy(const SimBodyAtom& other) const { return awake && island.tower == &other; }

    /// Whether a script drives it, or what takes it along, as it would a car. Until the solver is done, it then has the
    /// speed at which the script puts it farther. So it stands on its wheels, and what is in its trailers' way stops
    /// it.
    bool isDriven() const { return awake && island.tow && island.tow->isDrive; }
    /// The same for what has no joints. It is driven only while it pushes a load.
    bool isDrivenAlone() const { return isDriven() && constraints.empty(); }
    /// Whether it only hangs on what is driven, as a wheel does that is no child of its car.
    bool isDrawn() const { return awake && island.tower && !isDriven() && island.tower->isDriven(); }
    void startDrive();
    void endDrive(const DynVelocity& motion, float dt, LowBitMap& changedVolumes);
    /// How the script moves a point of it in a step like this one.
    DynVelocity getDriveAt(const PhVec3& point) const;
    bool isOfOneVehicleWith(const SimBodyAtom& other) const {
        return isTowedBy(other) || other.isTowedBy(*this) || (island.tower && other.isTowedBy(*island.tower));
    }
    /// Whether it was put elsewhere right before the running step. Like the next one, only for use in a step.
    bool wasJustPut() const { return putStamp + 1 == changes.dynamicsStamp && formerPose != pose; }
    /// The same for what a script moves on. Who keeps a body in the plane of a flat game hardly moves it.
    bool wasJustPutFarther() const;
    /// Whether what touches it bears it as the ground does. The normal points towards it.
    bool isBorneAlong(const PhVec3& normal) const {
        constexpr float kSteepest = 0.2f;
        return -dot(acceleration.linear.unit(), normal) >= kSteepest;
    }
    /// Whether a car that touches it takes it along or pushes it: no script has put it farther since the car.
    bool isLoadOf(const SimBodyAtom& car) const {
        return inverseMass.mass != 0 && (wasPutBefore(car) || putShift.lengthSquared() < square(kLeastWay));
    }
    /// Whether the other was put elsewhere later than this one, if this one ever was.
    bool wasPutBefore(const SimBodyAtom& other) const { return putStamp < other.putStamp; }
    /// Whether the other was put elsewhere together with this one, as if they were one body.
    bool wasPutAlongWith(const SimBodyAtom& other) const;

    /// To be called when it has been tied to another atom, or is no longer.
    void invalidateIslands() const { changes.islandsAreStale = true; }

    void prefetchState() const { LowPrefetch(&velocity, &frame); }

    DynSpeedLimits getMaxVelocity() const;
    void setMaxVelocity(const DynSpeedLimits& limits);

    /// Applies acceleration, damping and the speed limits, and lets a drive that was held up gain speed.
    void updateVelocity(const SimStepSettings& step);
    /// What its angular velocity would then be if the torque had met this inverse inertia.
    PhVec3 getSpinIfHarderToTurn(const PhVec3& inverseInertia, float dt) const;
    const PhVec3& getSpinBeforeForces() const { return spinBeforeForces; }
    /// Whether its push matters beside this speed. What is frozen along an axis, or fell asleep, also has a tiny one.
    bool isPushedLike(const PhVec3& speed) const { return push.lengthSquared() * 100 > speed.lengthSquared(); }

    /// Advances the pose with the given velocity, which need not be the atom's own. The stamp and the volumes are
    /// touched only if the pose comes out different.
    void integrate(const DynVelocity& motion, float dt, LowBitMap& changedVolumes);

    DynAcceleration acceleration;
    DynDamping damping;
    DynInverseMass inverseMass;
    float solvedInverseMass = 0;  ///< What the last solve took for it; see `SimLoadBearing`.
    PhVec3 givenBack;             ///< The speed that it got from there.
    PhVec3 gain;                  ///< Of its speed in the last step, if it has a joint; 0 if a user or script moved it.
    PhVec3 push;                  ///< What was added to its speed since then; see `isPushedLike`.
    uint32_t solverIterationCount = 0;
    float contactReportThreshold = 0;
    bool awake = false;  ///< Changed through `SimIslands`, as is the next.
    bool sleepRequested = false;
    bool ccdActive = false;
    uint8_t frozenTurns = 0;  ///< See `DynAtomInt::kFrozenTurns`.
    bool isTaken = false;     ///< By a script, which puts it farther together with what would tow it.
    DynHold hold{};           ///< Changed through `setHold`.

    IslandFields island;
    SimConstraintList constraints;
    SimVolumeSet volumes;  ///< Those of all its body shapes.
    SimConstraintList managers;
    DynVelocity velocity;  ///< Next to the pose, as the two are read together.

private:
    static constexpr float kLeastWay = 1e-3f;  ///< In metres and in radians.

    bool pushesLoad() const;
    void joinDrive(const SimBodyAtom& driven);
    PhVec3 getDriveAhead() const;
    bool goesOnBy(const PhVec3& shift) const;
    bool hasJustMoved() const { return getPoseStamp() == changes.dynamicsStamp; }
    void moveTo(const PhPose& newPose, LowBitMap& changedVolumes);
    PhQuat rotationOver(PhVec3 angularVelocity, float dt) const;
    void stopFrozenTurns(PhVec3& spin, const PhVec3& localInverseInertia) const;

    PhVec3 spinBeforeForces;
    PhPose pose;
    PhMat34 frame;
    DynVelocity lastMotion;
    bool wasPut = false;
    bool goesOn = false;
    SimStamp putStamp = 0;  ///< Of the step after which `setPose` was called last.
    float maxLinearSpeedSquared = 0;
    float maxAngularSpeedSquared = 0;
    PhPose formerPose;
    PhVec3 putShift;
    PhVec3 putOwnWay;
    SimTrail trail;
    PhPose heldPose;  ///< In the last step.
    std::unique_ptr<SimTow> ownTow;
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

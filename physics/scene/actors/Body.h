#pragma once

#include <optional>

#include "physics/dynamics/DynAtom.h"
#include "physics/foundation/LowPrefetch.h"
#include "physics/scene/actors/RbActor.h"

namespace ph {

class SweptMotion;

/// When a body counts as being at rest.
struct SleepSettings {
    float linearVelocitySquared = 0.0225f;  ///< The velocity test: the body must be slower than both.
    float angularVelocitySquared = 0.0196f;
    float energyThreshold = 0.005f;  ///< The energy test: per unit of mass and per pair the body is part of.
    float damping = 0;               ///< Slows a body down while it dozes off.
};

struct BodyDesc : RbActorDesc {
    PhPose actorPose{};
    PhPose massLocalPose{};  ///< The centre of mass and the principal axes, in the actor's frame.
    PhVec3 linearVelocity{};
    PhVec3 angularVelocity{};
    float wakeCounter = kWakeInterval;  ///< Zero or less creates the body asleep.
    float linearDamping = 0;
    float angularDamping = 0;
    float inverseMass = 1;
    PhVec3 inverseInertia{1, 1, 1};  ///< Along the principal axes.
    float maxAngularVelocitySquared = 49;
    float ccdMotionThreshold = 0;
    float contactReportThreshold = kMaxFloat;
    SleepSettings sleep{};
    PhBodyFlags bodyFlags{};
    uint32_t solverIterationCount = 4;
};

/// Where a substep stands within its simulate call.
struct SubstepTime {
    float dt;               ///< Seconds.
    float inverseCallTime;  ///< One over the length of all substeps of the call.
    float carriedTime;      ///< From their end to the time at which kinematic bodies are due at their targets.
    bool isFirst;
    bool isLast;
};

/// Which of its two poses a body shows to its shapes.
enum class PoseView : uint8_t { kPublished, kStep };

/// A dynamic or kinematic rigid body, mirrored in one low-level atom.
///
/// It keeps its motion twice. The getters answer with the published pose and velocities, which change only when they
/// are set and when results are fetched; the step works on a copy of its own. Of the setters, only
/// `setWakeCounter` wakes the body, and `setBodyFlags` if that lets it go.
class Body final : public RbActor {
public:
    /// Use `Scene::createBody`.
    Body(Scene& owningScene, const BodyDesc& desc, DynHandle lowLevelAtom);
    ~Body();

    const PhPose& getGlobalPose() const { return published.actorPose; }
    const PhVec3& getGlobalPosition() const { return published.actorPose.p; }
    const PhQuat& getGlobalOrientation() const { return published.actorPose.q; }
    void setGlobalPose(const PhPose& pose) { teleport(pose.q, pose.p); }
    void setGlobalPosition(const PhVec3& position) { teleport(std::nullopt, position); }
    void setGlobalOrientation(const PhQuat& orientation) { teleport(orientation, std::nullopt); }

    /// Kinematic bodies only: travel there during the next simulate call, pushing bodies out of the way.
    void moveGlobalPose(const PhPose& pose);
    void moveGlobalPosition(const PhVec3& position);
    void moveGlobalOrientation(const PhQuat& orientation);

    const PhVec3& getLinearVelocity() const { return published.velocity.linear; }
    const PhVec3& getAngularVelocity() const { return published.velocity.angular; }
    void setLinearVelocity(const PhVec3& linear);
    void setAngularVelocity(const PhVec3& angular);

    /// In world space. The effect shows when the results of the next simulate call are fetched.
    void addForceAndTorque(const PhVec3& force, const PhVec3& torque, PhForceMode mode);
    /// From a force field, whose answer holds until it is dropped, or for every substep of the next call that has any.
    void addFieldForce(const PhVec3& force, const PhVec3& torque, bool dependsOnMass);
    void dropFieldForce() { pendingForces.fieldAcceleration = {}; }
    void addForceAtPos(const PhVec3& force, const PhVec3& position, PhForceMode mode);

    float getInverseMass() const { return inverseMass.mass; }
    const PhVec3& getInverseInertia() const { return inverseMass.inertia; }
    void setInverseMass(float value);
    void setInverseInertia(const PhVec3& value);

    /// Moves the centre of mass within the actor; the actor stays where it is.
    const PhPose& getMassLocalPose() const { return massLocalPose; }
    void setMassLocalPose(const PhPose& pose);
    void setMassLocalPosition(const PhVec3& position) { setMassLocalPose({massLocalPose.q, position}); }
    void setMassLocalOrientation(const PhQuat& orientation) { setMassLocalPose({orientation, massLocalPose.p}); }

    float getLinearDamping() const { return damping.linear; }
    float getAngularDamping() const { return damping.angular; }
    void setLinearDamping(float value);
    void setAngularDamping(float value);

    float getMaxAngularVelocitySquared() const { return maxAngularVelocitySquared; }
    void setMaxAngularVelocitySquared(float value);

    uint32_t getSolverIterationCount() const { return solverIterationCount; }
    void setSolverIterationCount(uint32_t count);

    /// In m/s: while none of its points is faster, continuous collision leaves the body alone.
    float getCCDMotionThreshold() const { return ccdMotionThreshold; }
    void setCCDMotionThreshold(float threshold) { ccdMotionThreshold = threshold; }

    /// The contact impulse above which a pair of this body makes the "above threshold" reports.
    float getContactReportThreshold() const { return contactReportThreshold; }
    void setContactReportThreshold(float threshold);

    /// Changing `PhBodyFlag::kKinematic` converts the body.
    PhBodyFlags getBodyFlags() const { return bodyFlags; }
    void setBodyFlags(PhBodyFlags flags);
    bool isKinematic() const { return bodyFlags.has(PhBodyFlag::kKinematic); }
    void setKinematic(bool on);

    const SleepSettings& getSleepSettings() const { return sleep; }
    void setSleepSettings(const SleepSettings& settings) { sleep = settings; }

    /// The published state, like the pose.
    bool isSleeping() const { return published.asleep; }

    /// Seconds of rest until the body is ready to sleep. A negative value puts it to sleep now, and keeps lost
    /// contacts from waking it during the next simulate call; any other value wakes it.
    float getWakeCounter() const { return wakeCounter; }
    void setWakeCounter(float counter);

    // The step's side.

    DynHandle getAtom() const { return atom; }
    const PhPose& getComPose() const { return step.comPose; }

    const PhPose& getActorPose(PoseView view) const {
        return view == PoseView::kStep ? step.actorPose : published.actorPose;
    }
    /// Equal stamps mean equal poses, in whichever view.
    uint32_t getPoseStamp(PoseView view = PoseView::kStep) const {
        return view == PoseView::kStep ? step.poseStamp : published.poseStamp;
    }

    /// Changes whenever `getMassLocalPose` does.
    uint32_t getMassPoseStamp() const { return massPoseStamp; }

    PhVec3 getStepPointVelocity(const PhVec3& point) const {
        return step.velocity.linear + cross(step.velocity.angular, point - step.comPose.p);
    }

    /// The acceleration that gravity and the user's forces give a point, once they have been sent for this substep.
    PhVec3 getStepPointAcceleration(const PhVec3& point) const {
        return sentAcceleration.linear + cross(sentAcceleration.angular, point - step.comPose.p);
    }

    /// Corrects where the step has put the body. Its velocity stays.
    void moveComPose(const PhPose& pose);
    /// Corrects the velocity that the step has given it.
    void changeStepVelocity(const PhVec3& change) {
        setAtomVelocity({step.velocity.linear + change, step.velocity.angular});
    }

    /// Starts loading what a step does to the body itself.
    void prefetch() const { LowPrefetch(&sweptMotion, &massPoseStamp); }

    /// Null unless one of its shapes has a skeleton.
    SweptMotion* getSweptMotion() const { return sweptMotion.get(); }
    void onSkeletonsChanged();

    /// Raises the wake counter to `counter`, unless the user has only just put the body to sleep.
    void wakeUp(float counter = kWakeInterval);
    void wakeIfDynamic();

private:
    friend class Scene;
    friend class SweptMotion;

    /// A kinematic body stays awake for one call after it moved, so that triggers see where it arrived. A late one has
    /// a part of its way left for the next call.
    enum class KinematicState : uint8_t { kResting, kMoving, kLate, kArrived };

    /// What the step works on.
    struct StepState {
        PhPose comPose;  ///< The centre of mass and principal axes in the world: the atom's pose.
        PhPose actorPose;
        DynVelocity velocity;
        uint32_t poseStamp = 0;
    };

    /// What the user sees.
    struct PublishedState {
        uint32_t poseStamp = 0;
        DynVelocity velocity;
        bool asleep = false;
        PhPose actorPose;
    };

    /// The forces given since the last substep, per unit of mass or inertia.
    struct PendingForces {
        DynAcceleration acceleration;      ///< Acts for as long as the next call, which may be too short for a substep.
        DynVelocity smoothVelocityChange;  ///< Spread over the next call that has substeps.
        DynAcceleration fieldAcceleration;
    };

    bool isTravelling() const {
        return kinematicState == KinematicState::kMoving || kinematicState == KinematicState::kLate;
    }
    bool isReadyToSleep() const override { return wakeCounter == 0 && kinematicState == KinematicState::kResting; }
    bool isDynamicSimulated() const override { return !isKinematic(); }
    void onActivate() override;
    void onDeactivate() override;
    void onActiveInteractionsChanged() override { sendAwakeState(); }

    /// Turns the forces into the changes of velocity that they make in a simulate call of this length.
    void weighForces(float callTime);

    // One substep, in the order of the calls.
    /// Has a kinematic body set out for its target.
    void applyKinematicTarget(const SubstepTime& time);
    void sendPoseAndVelocity();
    void sendForces(const SubstepTime& time);
    void afterIntegration(const SubstepTime& time);
    /// Whether that concerns nothing but the body and its atom, so that any thread may do it.
    bool stepsAlone() const;

    /// Makes the step's state the published one. A body that fell asleep comes to a halt, and a kinematic one that is
    /// late is shown where it was sent.
    void publishResults(bool fellAsleep);
    PhPose getDestination() const;

    /// Puts the given parts into both poses, which differ from the start of a step until its results are published.
    void teleport(const std::optional<PhQuat>& orientation, const std::optional<PhVec3>& position);
    bool hasRunningMotor() const;  ///< In one of its joints.
    bool isTouchingBelow() const;
    void placeActor(const PhPose& pose);
    void setAtomVelocity(const DynVelocity& value);
    void sendMassProperties();
    void sendFrozenTurns();
    void sendAwakeState();
    void sendAcceleration(const DynAcceleration& value);
    void setSleepRequested(bool requested);
    DynVelocity perUnitMass(const PhVec3& force, const PhVec3& torque) const;
    void applyFreezeFlags(const PhPose& previousComPose, float dt);
    void updateSleep(const PhPose& previousComPose, float dt);
    void runEnergySleepTest(const PhPose& previousComPose, float dt);
    bool isSlow();
    /// Of a body that is not slow. A wedged one may keep a velocity that it does not move at, or be shaken on the spot
    /// by corrections that take turns.
    bool staysPut(const PhPose& previousComPose, float dt) const;
    bool isSettingOff(const PhPose& previousComPose, float dt);
    bool isSwinging(float dt);
    bool isTurningBack(float dt) const;

    // The members that every step needs come first, as a crowd's bodies do not fit in the caches.
    std::unique_ptr<SweptMotion> sweptMotion;
    DynHandle atom;
    float wakeCounter;
    SleepSettings sleep;
    PhVec3 dozePosition;     ///< Where the body was when it last moved.
    PhVec3 dozeMiddle;       ///< Where it was halfway from there to its sleep.
    PhQuat dozeOrientation;  ///< From which the body has turned since it last moved.
    StepState step;
    PhBodyFlags bodyFlags;
    bool poseDirty = false;  ///< The atom does not have `step.comPose` yet.
    bool velocityDirty = false;
    bool sleepRequested = false;  ///< As the atom was last told, like the next.
    KinematicState kinematicState = KinematicState::kResting;
    PublishedState published;

    PhPose massLocalPose;
    uint32_t massPoseStamp = 0;
    DynAcceleration sentAcceleration;
    bool isNew = true;        ///< It has not been in a step yet, so being put elsewhere is no way.
    bool sentForces = false;  ///< Whether that was more than gravity.
    PendingForces pendingForces;
    std::optional<int32_t> sleepRequestStamp;  ///< The step at which the user put the body to sleep.
    DynVelocity velocityAverage;
    DynVelocity energySleepMotion;  ///< Summed while the body dozes off; the angular part is in the mass frame.

    DynInverseMass inverseMass;
    DynDamping damping;
    float maxAngularVelocitySquared;
    float ccdMotionThreshold;
    float contactReportThreshold = kMaxFloat;
    uint32_t solverIterationCount = 0;

    std::optional<PhVec3> targetPosition;
    std::optional<PhQuat> targetOrientation;
    std::optional<PhPose> poseBeforePut;  ///< See `DynAtomSetPose`. Until the atom gets its pose.
    PhPose arrivalPose;                   ///< Where the running kinematic move ends, perhaps in the next call.

    ListSlot movedSlot;
    ListSlot pushedSlot;
    ListSlot forcedSlot;
    ListSlot sleptSlot;
    ListSlot wokenSlot;
};

/// Visits actors that are bodies. The memory of the next ones is on its way by then: their own first, and when that is
/// there, whatever `prefetch` asks for.
template <class Prefetch, class Visitor>
void forEachBody(std::span<FwActor* const> actors, Prefetch&& prefetch, Visitor&& visit) {
    constexpr size_t kAhead = 4;
    const auto bodyAt = [&](size_t i) -> Body& { return static_cast<Body&>(*actors[i]); };
    for (size_t i = 0; i < actors.size(); ++i) {
        if (i + 2 * kAhead < actors.size()) bodyAt(i + 2 * kAhead).prefetch();
        if (i + kAhead < actors.size()) prefetch(bodyAt(i + kAhead));
        visit(bodyAt(i));
    }
}

}  // namespace ph

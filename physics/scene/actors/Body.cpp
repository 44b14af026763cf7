/*
 * Carries a rigid body through the substeps of a scene and keeps its low-level atom in line with
 * it. The state `step` is the working copy that integration changes, and `published` is a second
 * copy that `publishResults` brings up to date. New poses, velocities and forces are noted here
 * and put the body on lists of the scene; `sendPoseAndVelocity` and `sendForces` then hand them to
 * the atom, while mass properties go there at once. `applyKinematicTarget` turns a target into a
 * velocity before integration, and `afterIntegration` reads the atom back, applies frozen axes and
 * counts down to sleep.
 */
#include "physics/scene/actors/Body.h"

#include <cfloat>
#include <utility>

#include "physics/foundation/math/Repeatable.h"
#include "physics/foundation/math/RotationVector.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"
#include "physics/scene/ccd/SweptMotion.h"
#include "physics/scene/joints/Joint.h"
#include "physics/scene/pairs/BroadPhaseBridge.h"

namespace ph {
namespace {

/// Below this wake counter a body is dozing off.
constexpr float kDozeInterval = kWakeInterval / 2;

// The index is the axis, x first. `sendFrozenTurns` and `applyFreezeFlags` both rely on that
// order.
constexpr PhBodyFlag kRotationFlags[] = {PhBodyFlag::kFrozenRotationX, PhBodyFlag::kFrozenRotationY,
                                         PhBodyFlag::kFrozenRotationZ};

// True for the modes whose values still have to be weighed by mass and inertia. In the other modes
// the values already are accelerations or changes of velocity.
bool isForce(PhForceMode mode) {
    return mode == PhForceMode::kForce || mode == PhForceMode::kImpulse || mode == PhForceMode::kSmoothImpulse;
}

}  // namespace

// The pose and velocity setters only mark what is to be sent, so `sendPoseAndVelocity` has to
// follow them for the atom to start with both. A wake counter of zero or less creates the body
// asleep. Gravity is sent here as the first acceleration, except to a kinematic body or one that
// has it disabled.
Body::Body(Scene& owningScene, const BodyDesc& desc, DynHandle lowLevelAtom)
    : RbActor(owningScene, false, desc),
      atom(lowLevelAtom),
      wakeCounter(std::max(desc.wakeCounter, 0.0f)),
      sleep(desc.sleep),
      bodyFlags(desc.bodyFlags),
      published{.velocity = {desc.linearVelocity, desc.angularVelocity},
                .asleep = desc.wakeCounter <= 0,
                .actorPose = desc.actorPose},
      massLocalPose(desc.massLocalPose),
      inverseMass{desc.inverseMass, desc.inverseInertia},
      damping{desc.linearDamping, desc.angularDamping},
      maxAngularVelocitySquared(desc.maxAngularVelocitySquared),
      ccdMotionThreshold(desc.ccdMotionThreshold) {
    setGlobalPose(desc.actorPose);
    setAtomVelocity(published.velocity);
    sendPoseAndVelocity();
    sendMassProperties();
    setSolverIterationCount(desc.solverIterationCount);
    setContactReportThreshold(desc.contactReportThreshold);
    if (!isKinematic() && !bodyFlags.has(PhBodyFlag::kDisableGravity)) sendAcceleration({getScene().getGravity()});
    setSleepRequested(published.asleep);
    setActive(!published.asleep);
}

// The body owns the atom whose handle it was given, and ends it here.
Body::~Body() {
    DynAtomDestroy(atom);
}

// Puts the body elsewhere without a velocity for the way. A missing orientation or position keeps
// its present value, separately in the working pose, the published pose and the destination of a
// kinematic move that is under way.
void Body::teleport(const std::optional<PhQuat>& orientation, const std::optional<PhVec3>& position) {
    const auto changed = [&](const PhPose& pose) {
        return PhPose{orientation.value_or(pose.q), position.value_or(pose.p)};
    };
    arrivalPose = changed(isTravelling() ? arrivalPose : step.actorPose);
    const PhPose formerPose = step.comPose;
    placeActor(changed(step.actorPose));
    if (step.comPose != formerPose) {
        DynAtomHoldAt(atom, formerPose, step.comPose, DynShift::kBody);
        // Only the first of several puts is noted, so that the atom learns the pose from before
        // all of them. A new body has no earlier pose that counts, and names the new one instead.
        if (!poseBeforePut) poseBeforePut = formerPose;
        if (isNew) poseBeforePut = step.comPose;
    }
    if (sweptMotion) sweptMotion->restart();
    published.actorPose = changed(published.actorPose);
    // Equal stamps tell `publishResults` that there is nothing to copy. If `placeActor` has just
    // made the stamp 7, matching poses leave both at 7. Otherwise the published stamp is 7 and
    // that of the step becomes 8, so that the difference is noticed.
    published.poseStamp = published.actorPose == step.actorPose ? step.poseStamp : step.poseStamp++;
    for (const auto& shape : getShapes()) shape->invalidateBounds();

    // Being put somewhere is a move of no length: the body stays awake long enough for triggers to find it there.
    if (isKinematic() && !targetPosition && !targetOrientation && !isTravelling())
        kinematicState = KinematicState::kMoving;
}

// The one place that sets the actor pose together with the mass frame that follows from it. The
// quaternion is made unit again because rounding in the product would add up. The pose reaches the
// atom only with the next `sendPoseAndVelocity`.
void Body::placeActor(const PhPose& pose) {
    step.actorPose = pose;
    ++step.poseStamp;
    step.comPose = pose * massLocalPose;
    step.comPose.q = step.comPose.q.unit();
    poseDirty = true;
    getScene().movedBodies.add(*this);
}

// The comparison keeps an unchanged pose from raising the stamp and from being sent again.
void Body::moveComPose(const PhPose& pose) {
    if (pose != step.comPose) placeActor(pose * massLocalPose.inverse());
}

void Body::moveGlobalPose(const PhPose& pose) {
    moveGlobalPosition(pose.p);
    moveGlobalOrientation(pose.q);
}

// Only notes the target. `applyKinematicTarget` takes it up in the first substep of a call, and
// `getDestination` fills in the orientation if none was sent. A later target replaces an earlier
// one that was not yet taken up.
void Body::moveGlobalPosition(const PhVec3& position) {
    targetPosition = position;
    getScene().movedBodies.add(*this);
}

void Body::moveGlobalOrientation(const PhQuat& orientation) {
    targetOrientation = orientation;
    getScene().movedBodies.add(*this);
}

// Unlike `setAtomVelocity`, this changes the published velocity too, so that it agrees before any
// step has run. The angular part is taken from the working state, which may be newer than the
// published one.
void Body::setLinearVelocity(const PhVec3& linear) {
    published.velocity.linear = linear;
    setAtomVelocity({linear, step.velocity.angular});
}

void Body::setAngularVelocity(const PhVec3& angular) {
    published.velocity.angular = angular;
    setAtomVelocity({step.velocity.linear, angular});
}

void Body::setAtomVelocity(const DynVelocity& value) {
    step.velocity = value;
    velocityDirty = true;
    getScene().movedBodies.add(*this);
}

// The inverse inertia is one number per axis of the mass frame, so the torque is turned into that
// frame, scaled there and turned back. An inverse mass or inertia of zero gives no change at all.
DynVelocity Body::perUnitMass(const PhVec3& force, const PhVec3& torque) const {
    return {force * inverseMass.mass,
            step.comPose.rotate(multiply(step.comPose.inverseRotate(torque), inverseMass.inertia))};
}

// Impulses change the velocity at once; all else is gathered for later. Accelerations wait for
// `weighForces` to multiply them by the call time, and smooth changes are spread over the substeps
// by `sendForces`. A force of 10 on an inverse mass of 0.5 is gathered as an acceleration of 5,
// becomes a change of 0.1 with a call time of 0.02, and is sent as 5 again with an inverse call
// time of 50.
void Body::addForceAndTorque(const PhVec3& force, const PhVec3& torque, PhForceMode mode) {
    using enum PhForceMode;
    const DynVelocity change = isForce(mode) ? perUnitMass(force, torque) : DynVelocity{force, torque};
    switch (mode) {
        case kForce:
        case kAcceleration:
            pendingForces.acceleration.linear += change.linear;
            pendingForces.acceleration.angular += change.angular;
            getScene().pushedBodies.add(*this);
            getScene().forcedBodies.add(*this);
            break;
        case kImpulse:
        case kVelocityChange:
            setAtomVelocity({step.velocity.linear + change.linear, step.velocity.angular + change.angular});
            break;
        case kSmoothImpulse:
        case kSmoothVelocityChange:
            pendingForces.smoothVelocityChange.linear += change.linear;
            pendingForces.smoothVelocityChange.angular += change.angular;
            getScene().forcedBodies.add(*this);
            break;
    }
}

void Body::addFieldForce(const PhVec3& force, const PhVec3& torque, bool dependsOnMass) {
    const DynVelocity change = dependsOnMass ? perUnitMass(force, torque) : DynVelocity{force, torque};
    pendingForces.fieldAcceleration.linear += change.linear;
    pendingForces.fieldAcceleration.angular += change.angular;
    getScene().forcedBodies.add(*this);
}

// The lever arm starts at the centre of mass, not at the origin of the actor. For a change of
// speed, dividing by the inverse mass recovers the torque of the force behind it, which is then
// weighed by the inertia. The test for zero keeps an infinite mass out of that division.
void Body::addForceAtPos(const PhVec3& force, const PhVec3& position, PhForceMode mode) {
    PhVec3 torque = cross(position - step.comPose.p, force);
    // A push that is given as a change of speed turns the body as the force behind it would.
    if (!isForce(mode) && inverseMass.mass != 0) torque = perUnitMass({}, torque / inverseMass.mass).angular;
    addForceAndTorque(force, torque, mode);
}

void Body::setInverseMass(float value) {
    inverseMass.mass = value;
    sendMassProperties();
}

void Body::setInverseInertia(const PhVec3& value) {
    inverseMass.inertia = value;
    sendMassProperties();
}

// The actor stays where it is and only its mass frame moves. `spread` leads from the old mass
// frame to the new one, so a pose noted before an earlier put can be expressed in the new frame.
// Without such a put, the new mass frame is noted as its own former pose, and the change does not
// count as a move.
void Body::setMassLocalPose(const PhPose& pose) {
    const PhPose spread = massLocalPose.inverseTimes(pose);
    // Joints lose the strength that they have gathered when it changes.
    if (std::exchange(massLocalPose, pose) != pose) ++massPoseStamp;
    const PhPose formerPose = step.comPose;
    placeActor(step.actorPose);
    poseBeforePut = poseBeforePut ? *poseBeforePut * spread : step.comPose;
    DynAtomHoldAt(atom, formerPose, step.comPose, DynShift::kMass);
    if (sweptMotion) sweptMotion->restart();
    for (const auto& shape : getShapes()) shape->updateLowLevelPose(DynShift::kMass);
}

void Body::setLinearDamping(float value) {
    damping.linear = value;
    sendMassProperties();
}

void Body::setAngularDamping(float value) {
    damping.angular = value;
    sendMassProperties();
}

void Body::setMaxAngularVelocitySquared(float value) {
    maxAngularVelocitySquared = value;
    sendMassProperties();
}

// A kinematic body sends default values while the fields keep what the user set. That is why
// `setKinematic` calls this again in both directions: the real values come back once the body is
// dynamic.
void Body::sendMassProperties() {
    const bool kinematic = isKinematic();
    DynAtomSetVec(atom, kinematic ? DynInverseMass{} : inverseMass);
    DynAtomSetVec(atom, kinematic ? DynDamping{} : damping);
    DynAtomSetVec(atom, kinematic ? DynSpeedLimits{} : DynSpeedLimits{.angular = std::sqrt(maxAngularVelocitySquared)});
    sendFrozenTurns();
}

void Body::sendFrozenTurns() {
    uint32_t frozenTurns = 0;
    // One bit per axis, x lowest: with y and z frozen the value is 2 + 4 = 6.
    for (int axis = 0; axis < 3; ++axis) frozenTurns |= bodyFlags.has(kRotationFlags[axis]) ? 1 << axis : 0;
    DynAtomSetInt(atom, DynAtomInt::kFrozenTurns, isKinematic() ? 0 : frozenTurns);
}

void Body::setSolverIterationCount(uint32_t count) {
    solverIterationCount = count;
    DynAtomSetInt(atom, DynAtomInt::kSolverIterationCount, count);
}

void Body::setContactReportThreshold(float threshold) {
    contactReportThreshold = threshold;
    DynAtomSetFloat(atom, DynAtomFloat::kContactReportThreshold, threshold);
}

void Body::setBodyFlags(PhBodyFlags flags) {
    using enum PhBodyFlag;
    constexpr PhFlags kHolds{kKinematic, kDisableGravity, kFrozenPosition, kFrozenRotation};
    const bool letsGo = bodyFlags.without(flags).has(kHolds);
    // Has to come before the flags are stored. `setKinematic` returns early when the state is
    // already the wanted one, and would then skip the whole changeover.
    setKinematic(flags.has(kKinematic));
    bodyFlags = flags;
    sendFrozenTurns();
    getScene().forcedBodies.add(*this);
    // A body that was held may hang in the air.
    if (letsGo) wakeUp();
}

// Switches between kinematic and dynamic and drops what was gathered for the former kind: targets,
// forces and the pose before a put. A late move is finished by a jump, since `publishResults` has
// already shown its destination to the user.
void Body::setKinematic(bool on) {
    if (on == isKinematic()) return;
    if (kinematicState == KinematicState::kLate) placeActor(arrivalPose);
    bodyFlags.set(PhBodyFlag::kKinematic, on);
    targetPosition.reset();
    targetOrientation.reset();
    poseBeforePut.reset();
    kinematicState = KinematicState::kResting;
    pendingForces = {};
    getScene().getFwScene().invalidateIslands();

    sendMassProperties();
    sendAcceleration({});
    sendAwakeState();
    setSleepRequested(wakeCounter == 0);
    getScene().movedBodies.add(*this);
    getScene().forcedBodies.add(*this);

    // Pairs with static and kinematic actors are filtered out for a kinematic body, and needed by a dynamic one.
    markInteractions();
}

// A negative counter puts the body to sleep at once and notes when, so that `wakeUp` can ignore
// calls that come shortly after. Zero keeps it active but ready to sleep, and a positive value is
// the time it stays awake at least. Both zero and negative values are stored as zero.
void Body::setWakeCounter(float counter) {
    published.asleep = counter < 0;
    wakeCounter = std::max(counter, 0.0f);
    if (wakeCounter == 0) getScene().getFwScene().noteReadyActor();
    sleepRequestStamp = published.asleep ? std::optional(getScene().getStepStamp()) : std::nullopt;
    setSleepRequested(published.asleep);
    setActive(!published.asleep);
}

// Can only prolong the time awake: a counter that is not above the present one changes nothing. A
// recent request to sleep wins over it, as does the release of the body.
void Body::wakeUp(float counter) {
    if (counter <= wakeCounter || isBeingReleased()) return;
    if (sleepRequestStamp && getScene().isWithinSleepRequestWindow(*sleepRequestStamp)) return;
    wakeCounter = counter;
    setSleepRequested(false);
    setActive(true);
}

void Body::wakeIfDynamic() {
    if (!isKinematic()) wakeUp();
}

// Keeps the rule that `sweptMotion` exists exactly while some shape has a skeleton. The old motion
// is put to rest before it is destroyed, and the shapes are registered anew only when the answer
// changes.
void Body::onSkeletonsChanged() {
    const bool anySkeleton =
        std::ranges::any_of(getShapes(), [](const auto& shape) { return shape->getCCDSkeleton() != nullptr; });
    if (anySkeleton == (sweptMotion != nullptr)) return;
    if (sweptMotion) sweptMotion->rest();
    sweptMotion = anySkeleton ? std::make_unique<SweptMotion>(*this) : nullptr;
    for (const auto& shape : getShapes()) getScene().getBroadPhase().reregisterShape(*shape);
}

void Body::onActivate() {
    sendAwakeState();
    getScene().wokenBodies.add(*this);
    getScene().forcedBodies.add(*this);
    for (const auto& shape : getShapes()) getScene().getBroadPhase().queueShape(*shape);
}

void Body::onDeactivate() {
    sendAwakeState();
    getScene().sleptBodies.add(*this);
    if (sweptMotion) sweptMotion->rest();
}

void Body::sendAwakeState() {
    // A resting kinematic body sleeps on its own, yet must stay in the solver for the awake bodies that lean on it.
    DynAtomSetInt(atom, DynAtomInt::kAwake, isActive() || (isKinematic() && hasActiveInteractions()));
}

void Body::setSleepRequested(bool requested) {
    if (std::exchange(sleepRequested, requested) != requested) {
        DynAtomSetInt(atom, DynAtomInt::kSleepRequested, requested);
    }
}

// Measures along gravity, where a greater depth is lower. With gravity along -y and the centre of
// mass at height 3 the depth is -3, and a touch at height 1 lies beyond it at -1.
bool Body::isTouchingBelow() const {
    const PhVec3 down = getScene().getGravity().unit();
    const float depth = dot(step.comPose.p, down);
    return std::ranges::any_of(getShapes(), [&](const auto& shape) { return shape->isTouchingBeyond(depth, down); });
}

bool Body::hasRunningMotor() const {
    return std::ranges::any_of(getInteractions(), [](const FwInteraction* interaction) {
        return interaction->getType() == InteractionType::kJoint && jointOf(*interaction).isDriving();
    });
}

// Works in the first substep only; the velocity found there holds for the whole call. Without a
// target, a moving body becomes `kArrived` in one call and `kResting` in the next, and only then
// is deactivated, so it stays active for one call after it got there.
void Body::applyKinematicTarget(const SubstepTime& time) {
    isNew = false;
    if (!isKinematic() || !time.isFirst) return;

    const bool isSent = targetPosition || targetOrientation;
    if (!isSent && kinematicState != KinematicState::kLate) {
        kinematicState =
            kinematicState == KinematicState::kMoving ? KinematicState::kArrived : KinematicState::kResting;
        if (kinematicState == KinematicState::kResting) setActive(false);
        wakeCounter = 0;
        setSleepRequested(true);
        setAtomVelocity({});
        return;
    }

    arrivalPose = getDestination();
    targetPosition.reset();
    targetOrientation.reset();
    const bool isLate = isSent && time.carriedTime > 0;
    kinematicState = isLate ? KinematicState::kLate : KinematicState::kMoving;
    setSleepRequested(false);
    setActive(true);
    // With time carried over, the way is spread over that time as well. For a way of 0.3, a call
    // time of 0.02 and a carried time of 0.01, the speed is 0.3 / 0.03 = 10 instead of 15. The
    // state `kLate` makes the next call cover the rest, even if no new target comes.
    const float inverseTime = isLate ? 1 / (1 / time.inverseCallTime + time.carriedTime) : time.inverseCallTime;
    if (arrivalPose == step.actorPose) return setAtomVelocity({});  // Rounding must not move it.
    // The way is measured at the centre of mass, because that is the point whose velocity the atom
    // takes. The origin of the actor would give another way whenever the body turns and its mass
    // is off centre.
    setAtomVelocity({(arrivalPose.transform(massLocalPose.p) - step.comPose.p) * inverseTime,
                     rotationBetween(step.actorPose.q, arrivalPose.q) * inverseTime});
}

// A late body counts from where it is going, not from where it is. So a new position alone does
// not cancel the turn that is still under way.
PhPose Body::getDestination() const {
    const PhPose& former = kinematicState == KinematicState::kLate ? arrivalPose : step.actorPose;
    return {targetOrientation.value_or(former.q), targetPosition.value_or(former.p)};
}

void Body::sendPoseAndVelocity() {
    if (std::exchange(poseDirty, false)) DynAtomSetPose(atom, step.comPose, std::exchange(poseBeforePut, std::nullopt));
    if (std::exchange(velocityDirty, false)) DynAtomSetVec(atom, step.velocity);
}

// Has to run before `sendForces`, which does not read `acceleration` and clears it unused with the
// rest in the last substep.
void Body::weighForces(float callTime) {
    const DynAcceleration acceleration = std::exchange(pendingForces.acceleration, {});
    pendingForces.smoothVelocityChange.linear += acceleration.linear * callTime;
    pendingForces.smoothVelocityChange.angular += acceleration.angular * callTime;
}

// Sends the same acceleration in each substep of a call, so that a smooth change is reached bit by
// bit. The gathered forces must therefore live until the last substep. `sentForces` is set before
// gravity is added and tells only of other pushes.
void Body::sendForces(const SubstepTime& time) {
    const DynVelocity& change = pendingForces.smoothVelocityChange;
    const DynAcceleration& field = pendingForces.fieldAcceleration;
    PhVec3 linear = field.linear + change.linear * time.inverseCallTime;
    const PhVec3 angular = field.angular + change.angular * time.inverseCallTime;
    sentForces = !linear.isZero() || !angular.isZero();
    if (!bodyFlags.has(PhBodyFlag::kDisableGravity)) linear += getScene().getGravity();
    sendAcceleration({linear, angular});
    if (time.isLast) pendingForces = {};
}

void Body::sendAcceleration(const DynAcceleration& value) {
    if (value.linear == sentAcceleration.linear && value.angular == sentAcceleration.angular) return;
    sentAcceleration = value;
    DynAtomSetVec(atom, value);
}

// Names the cases in which `afterIntegration` restarts a swept motion or puts the body on
// `movedBodies`: kinematic bodies do so directly, frozen axes and sleep damping through
// `setAtomVelocity`. A new use of that list there needs a condition here.
bool Body::stepsAlone() const {
    using enum PhBodyFlag;
    return !bodyFlags.has({kKinematic, kFrozenPosition, kFrozenRotation}) && !sweptMotion && !(sleep.damping > 0);
}

// Takes over what integration did. The frozen axes come before the sleep test, which has to judge
// the motion that remains. A late body is not placed at its destination, since it is still on the
// way in the last substep.
void Body::afterIntegration(const SubstepTime& time) {
    if (sweptMotion) sweptMotion->restart();
    if (isKinematic()) {
        getScene().movedBodies.add(*this);
        if (!isTravelling()) return;
        // Integration gets there only up to rounding, which would add up over many moves.
        if (time.isLast && kinematicState == KinematicState::kMoving) return placeActor(arrivalPose);
    }

    const PhPose previousComPose = step.comPose;
    DynAtomState state;
    DynAtomGetVec(atom, state);
    // A pose that the atom never got was set by a callback of this substep, and holds.
    if (!poseDirty) step.comPose = state.pose;
    step.velocity = state.velocity;

    if (!isKinematic()) {
        applyFreezeFlags(previousComPose, time.dt);
        updateSleep(previousComPose, time.dt);
    }
    if (step.comPose == previousComPose) return;
    const bool isCentred = massLocalPose == PhPose();  // As most are.
    step.actorPose = isCentred ? step.comPose : step.comPose * massLocalPose.inverse();
    ++step.poseStamp;
}

void Body::applyFreezeFlags(const PhPose& previousComPose, float dt) {
    using enum PhBodyFlag;
    if (!bodyFlags.has({kFrozenPosition, kFrozenRotation})) return;

    constexpr PhBodyFlag kPositionFlags[] = {kFrozenPositionX, kFrozenPositionY, kFrozenPositionZ};
    const bool isStuck = sweptMotion && sweptMotion->wasPushedOut();
    DynVelocity remaining = step.velocity;
    // The turn is taken apart as a rate about the world axes. Frozen parts are struck out, and the
    // orientation is built anew from the previous one with what is left. A body that was pushed
    // out by its swept motion loses all turning, but keeps its position.
    PhVec3 rotation = rotationBetween(previousComPose.q, step.comPose.q) / dt;
    for (int axis = 0; axis < 3; ++axis) {
        if (bodyFlags.has(kPositionFlags[axis])) {
            remaining.linear[axis] = 0;
            step.comPose.p[axis] = previousComPose.p[axis];
        }
        if (isStuck || bodyFlags.has(kRotationFlags[axis])) remaining.angular[axis] = rotation[axis] = 0;
    }
    if (isStuck || bodyFlags.has(kFrozenRotation)) {
        const float angle = rotation.unitize() * dt;
        step.comPose.q = (PhQuat::fromAxisAngle(rotation, angle) * previousComPose.q).unit();
    }
    // The atom still holds the pose without the frozen axes, so the corrected one must be sent
    // back.
    poseDirty = true;
    setAtomVelocity(remaining);
}

// Counts `wakeCounter` down while the body is quiet and starts it again when it moves. With steps
// of 0.02, a counter of 0.05 goes to 0.03, 0.01 and then 0, where sleep is requested. With the
// energy test, only `runEnergySleepTest` prolongs the count.
void Body::updateSleep(const PhPose& previousComPose, float dt) {
    const bool usesEnergy = bodyFlags.has(PhBodyFlag::kEnergySleepTest);
    if (usesEnergy && wakeCounter < kDozeInterval) runEnergySleepTest(previousComPose, dt);

    // A body that is parted from one that it is deep in moves, although it has no velocity.
    constexpr float kPartingFactor = 4;
    const float squaredMotion = distanceSquared(step.comPose.p, previousComPose.p);
    // The factor applies to squares, so the body must move at more than twice the linear sleep
    // speed.
    const bool isParting = squaredMotion > kPartingFactor * sleep.linearVelocitySquared * square(dt);

    // The order matters, for the calls keep notes for each other. `isSlow` comes first and always
    // runs, as its averages need every substep. `isSettingOff` notes `dozePosition` and
    // `isSwinging` notes `dozeMiddle`, and the tests after them read both.
    const bool isMoving = (isSlow() ? isParting : !staysPut(previousComPose, dt)) ||
                          isSettingOff(previousComPose, dt) || isSwinging(dt) || isTurningBack(dt);
    if (!usesEnergy && isMoving) {
        wakeUp();
        dozeOrientation = step.comPose.q;
    } else if (wakeCounter > dt) {
        wakeCounter -= dt;
    } else {
        // The scene is told only in the substep in which the counter reaches zero, not in those
        // that follow.
        if (std::exchange(wakeCounter, 0) != 0) getScene().getFwScene().noteReadyActor();
        energySleepMotion = {};
        setSleepRequested(true);
    }

    if (sleep.damping > 0 && wakeCounter < kDozeInterval) {
        constexpr float kMinShare = 0.05f;
        const float scale = powerOfShare(std::max(wakeCounter / kDozeInterval, kMinShare), dt * sleep.damping);
        setAtomVelocity({step.velocity.linear * scale, step.velocity.angular * scale});
    }
}

// Velocities are summed, not their energies, so that jitter cancels out while a slow creep adds up.
void Body::runEnergySleepTest(const PhPose& previousComPose, float dt) {
    energySleepMotion.linear += (step.comPose.p - previousComPose.p) / dt;
    energySleepMotion.angular += step.comPose.inverseRotate(rotationBetween(previousComPose.q, step.comPose.q)) / dt;

    float angularTerm = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const float inverseInertia = inverseMass.inertia[axis];
        if (inverseInertia != 0) angularTerm += square(energySleepMotion.angular[axis]) / inverseInertia;
    }
    // This is energy per unit of mass, so one threshold suits light and heavy bodies. Axes with an
    // inverse inertia of zero cannot turn and were left out above, which also avoids a division by
    // zero.
    const float energy = 0.5f * (energySleepMotion.linear.lengthSquared() + inverseMass.mass * angularTerm);
    const auto pairs = static_cast<float>(1 + getNbShapePairs() + getNbInteractions(InteractionType::kJoint));
    const float threshold = pairs * sleep.energyThreshold;
    if (energy <= threshold) return;

    // Energy is above the threshold here, so the ratio counts as one to two doze intervals. A
    // threshold of zero gives infinity, which is cut to 2 as well.
    wakeUp(dt * pairs + std::min(energy / threshold, 2.0f) * kDozeInterval);
    energySleepMotion = {};
}

// Call it once per substep, since it moves the averages on. Each new value counts for a tenth, and
// the mean of the old and new average is tested: from 0, a speed of 1 gives an average of 0.1 and
// a tested value of 0.05.
bool Body::isSlow() {
    DynVelocity tested = step.velocity;
    if (bodyFlags.has(PhBodyFlag::kSmoothSleepVelocity)) {
        const auto smooth = [](PhVec3& average, const PhVec3& value) {
            constexpr float kNewShare = 0.1f;
            const PhVec3 old = std::exchange(average, lerp(average, value, kNewShare));
            return (old + average) * 0.5f;
        };
        tested = {smooth(velocityAverage.linear, tested.linear), smooth(velocityAverage.angular, tested.angular)};
    }
    return tested.linear.lengthSquared() < sleep.linearVelocitySquared &&
           tested.angular.lengthSquared() < sleep.angularVelocitySquared;
}

// Asked when the velocity is too high for sleep, to see whether the pose really changes. A turn
// that agrees with the velocity within a tenth is real: 2 against 1.9 differs by 0.1, less than
// 0.2. Otherwise the body may tremble, and the whole turn since it last counted as moving decides.
bool Body::staysPut(const PhPose& previousComPose, float dt) const {
    constexpr float kSameSpin = 0.1f;
    if (distanceSquared(step.comPose.p, previousComPose.p) >= sleep.linearVelocitySquared * square(dt)) return false;
    const PhVec3 spin = rotationBetween(previousComPose.q, step.comPose.q) / dt;
    if (spin.lengthSquared() < sleep.angularVelocitySquared) return true;
    if (distanceSquared(spin, step.velocity.angular) < square(kSameSpin) * spin.lengthSquared()) return false;
    return rotationBetween(dozeOrientation, step.comPose.q).lengthSquared() <
           sleep.angularVelocitySquared * square(kWakeInterval);
}

// On a gentle slope a body needs longer than the wake interval to exceed the speed of a sleeper. But it gets ever
// faster, which neither a steady creep does nor a body that trembles on the spot.
bool Body::isSettingOff(const PhPose& previousComPose, float dt) {
    constexpr float kNoticeableShare = 0.1f;
    if (wakeCounter >= kWakeInterval) dozePosition = step.comPose.p;
    if (wakeCounter > dt) return false;
    PhVec3 way = step.comPose.p - dozePosition;
    const float meanSpeed = way.unitize() / (kWakeInterval - wakeCounter);
    // Under steady acceleration from rest the last speed is twice the mean, so the gain equals the
    // mean; in a steady creep it is zero. Both must exceed a tenth of the sleep speed: for 0.2, a
    // mean of 0.03 and a last speed of 0.06 pass the limit of 0.02.
    const float gain = dot(step.comPose.p - previousComPose.p, way) / dt - meanSpeed;
    return std::min(meanSpeed, gain) > kNoticeableShare * std::sqrt(sleep.linearVelocitySquared);
}

// A swinging body is as slow as a sleeper whenever it turns back, and in a small swing always. It still covers some
// ground. One that turns about a hinge near its middle covers an angle instead. But so do wheels that creep on the
// ground, unless a motor turns them.
bool Body::isSwinging(float dt) {
    constexpr float kNoticeableShare = 0.1f;
    if (wakeCounter > kDozeInterval) dozeMiddle = step.comPose.p;
    if (wakeCounter > dt || wakeCounter == 0 || getNbInteractions(InteractionType::kJoint) == 0) return false;
    // Going through the middle point counts a swing that returns: 0.1 out and 0.1 back make 0.2,
    // although start and end are the same. The test is made only in the substep in which the
    // counter would run out.
    const float way = distance(dozePosition, dozeMiddle) + distance(dozeMiddle, step.comPose.p);
    const float turn = rotationBetween(dozeOrientation, step.comPose.q).length();
    return way > kNoticeableShare * std::sqrt(sleep.linearVelocitySquared) * kDozeInterval ||
           (turn > kNoticeableShare * std::sqrt(sleep.angularVelocitySquared) * kDozeInterval &&
            (hasRunningMotor() || !isTouchingBelow()));
}

// A body that is knocked nearly over is as slow as a sleeper where it turns back, and must not stay on its edge. Its
// pace changes all the time. So does that of a tower that sways, but that is to sleep.
bool Body::isTurningBack(float dt) const {
    constexpr float kNoticeableShare = 0.05f;
    if (wakeCounter > dt || wakeCounter == 0 || getNbInteractions(InteractionType::kJoint) != 0) return false;
    // Compares the ways of the two halves of the countdown as vectors. A steady creep makes them
    // equal and the difference zero, while a body that turns back has them point in opposite
    // directions.
    const PhVec3 way = step.comPose.p - dozeMiddle;
    const float wayOfOneStep = way.length() * dt / kDozeInterval;  // By which the two halves may differ.
    return distance(way, dozeMiddle - dozePosition) >
               kNoticeableShare * std::sqrt(sleep.linearVelocitySquared) * kDozeInterval + wayOfOneStep &&
           std::ranges::none_of(getShapes(), [](const auto& shape) { return shape->isTouchingDynamicBody(); });
}

// Hands the working state to the user. A body that fell asleep loses its velocity here and in the
// atom, so that it does not wake up with a remnant of it.
void Body::publishResults(bool fellAsleep) {
    published.asleep = fellAsleep;
    if (fellAsleep) {
        step.velocity = {};
        DynAtomSetVec(atom, step.velocity);
    }
    published.velocity = step.velocity;
    if (kinematicState == KinematicState::kLate || (isKinematic() && !getScene().hasAdvanced())) {
        const PhPose destination = getDestination();
        if (destination == published.actorPose) return;
        published.actorPose = destination;
        // The destination is shown before the body is there. With a stamp of 5, the published one
        // becomes 6 and that of the step 7, so that they differ and the real pose is copied by a
        // later call.
        published.poseStamp = ++step.poseStamp;
        ++step.poseStamp;
    } else if (published.poseStamp != step.poseStamp) {
        published.actorPose = step.actorPose;
        published.poseStamp = step.poseStamp;
    }
}

}  // namespace ph

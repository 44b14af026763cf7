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

/// What a script puts in every frame it has let go when it has not put it for longer, in seconds.
constexpr float kLongestFrame = 0.09f;

constexpr PhBodyFlag kRotationFlags[] = {PhBodyFlag::kFrozenRotationX, PhBodyFlag::kFrozenRotationY,
                                         PhBodyFlag::kFrozenRotationZ};

bool isForce(PhForceMode mode) {
    return mode == PhForceMode::kForce || mode == PhForceMode::kImpulse || mode == PhForceMode::kSmoothImpulse;
}

}  // namespace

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

Body::~Body() {
    DynAtomDestroy(atom);
}

void Body::teleport(const std::optional<PhQuat>& orientation, const std::optional<PhVec3>& position) {
    const auto changed = [&](const PhPose& pose) {
        return PhPose{orientation.value_or(pose.q), position.value_or(pose.p)};
    };
    arrivalPose = changed(isTravelling() ? arrivalPose : step.actorPose);
    if (position && !std::exchange(hold.isNoted, false)) {
        constexpr float kUsualFrame = 0.02f;
        const auto sinceLast = static_cast<float>(getScene().getSimulatedTime() - hold.time);
        const PhVec3& lastPlace = poseBeforePut ? step.actorPose.p : hold.place;
        notePut(*position - step.actorPose.p, *position - lastPlace, std::max(sinceLast, kUsualFrame));
        hold.isNoted = false;
    }
    const PhPose formerPose = step.comPose;
    placeActor(changed(step.actorPose));
    if (step.comPose != formerPose) {
        if (!isKinematic()) DynAtomHoldAt(atom, formerPose, step.comPose, DynShift::kBody);
        if (!poseBeforePut) poseBeforePut = formerPose;
    }
    if (sweptMotion) sweptMotion->restart();
    published.actorPose = changed(published.actorPose);
    published.poseStamp = published.actorPose == step.actorPose ? step.poseStamp : step.poseStamp++;
    for (const auto& shape : getShapes()) shape->invalidateBounds();

    // Being put somewhere is a move of no length: the body stays awake long enough for triggers to find it there.
    if (isKinematic() && !targetPosition && !targetOrientation && !isTravelling())
        kinematicState = KinematicState::kMoving;
}

void Body::noteTurn(const PhPose& formerPose) {
    constexpr uint8_t kStepsHeld = 15;
    constexpr float kLeastAngle = 1e-6f;
    constexpr float kRemainingShare = 0.25f;
    constexpr float kUpright = 0.9f;
    const PhVec3 turn = rotationBetween(formerPose.q, step.comPose.q);
    const PhVec3 sinceLastPut = rotationBetween(std::exchange(putOrientation, step.comPose.q), step.comPose.q);

    // A ball rolls on, however level a script keeps the camera on it.
    const auto hasEdges = [](const auto& shape) {
        return !shape->isTrigger() && shape->getType() != PhShapeType::kSphere;
    };
    const bool hasJoint = getNbInteractions(InteractionType::kJoint) > 0;
    const bool isKept = std::ranges::any_of(getShapes(), hasEdges) && (hasJoint || isTouching());
    // To get over a kerb, it must be free to tip, but not to turn aside from what it pushes. What floats would leave
    // its height for whatever is in its way. Some scripts draw their heroes down themselves.
    const PhVec3 gravity = getScene().getGravity();
    const bool falls = bodyFlags.has(PhBodyFlag::kDisableGravity)
                           ? dot(pendingForces.smoothVelocityChange.linear, gravity) > 0
                           : !gravity.isZero();
    const bool mayTip = isKept && falls && runsIntoObstacle(formerPose);
    const PhVec3 down = gravity.unit();
    uint8_t turnedBack = 0;
    for (int axis = 0; isKept && axis < 3; ++axis) {
        if (mayTip && std::fabs(down[axis]) < kUpright) continue;
        const float angle = std::fabs(turn[axis]);
        const bool isBack = angle > kLeastAngle && std::fabs(sinceLastPut[axis]) < kRemainingShare * angle;
        turnedBack |= isBack ? 1 << axis : 0;
    }
    const int lastTurnedBack = turnHold.stepsLeft > 0 ? turnHold.turnedBack : 0;
    const auto heldAxes = static_cast<uint8_t>(turnedBack & lastTurnedBack);
    if (hasJoint) loseUndoneSpin(heldAxes);
    turnHold = {.axes = hasJoint ? uint8_t{0} : heldAxes, .turnedBack = turnedBack, .stepsLeft = kStepsHeld};
    sendFrozenTurns();

    // It keeps no spin against the way in which it has turned in the end. Else what a script sets up would fall over
    // again when it is let go, and whom it rights by degrees would be stuck at a kerb.
    const PhVec3 raise = (sinceLastPut - down * dot(sinceLastPut, down)).unit();
    const PhVec3 spin = step.velocity.angular;
    const float tip = dot(spin, raise);
    const bool isTurned = turn.lengthSquared() > square(kLeastAngle);
    if (isTurned && isKept && !hasJoint && tip < 0) setAtomVelocity({step.velocity.linear, spin - raise * tip});
}

/// What hangs on joints gives way to heavier neighbours, as a turret does to its hull. But of the turns that a script
/// undoes, those about a hinge are its own. Did it go on with them unseen, a wheel would be driven against its rider,
/// and roll aside below him.
void Body::loseUndoneSpin(uint8_t undoneAxes) {
    PhVec3 undone;
    for (int axis = 0; axis < 3; ++axis) undone[axis] = undoneAxes & 1 << axis ? step.velocity.angular[axis] : 0;
    if (undone.isZero()) return;
    PhVec3 shared = undone;
    bool isHeaviest = true;
    for (const FwInteraction* interaction : getInteractions()) {
        if (interaction->getType() != InteractionType::kJoint) continue;
        const Joint& joint = jointOf(*interaction);
        const Body* other = joint.getOtherBody(*this);
        isHeaviest &= other && !other->isKinematic() && other->inverseMass.mass > inverseMass.mass;
        if (joint.getType() != PhJointType::kRevolute) continue;
        const PhVec3 hinge = joint.getWorldFrame(0).axis;
        shared -= hinge * dot(shared, hinge);
    }
    if (isHeaviest) shared = {};
    setAtomVelocity({step.velocity.linear, step.velocity.angular - undone + shared});
}

/// Whether physics has pushed it straight back from where a script moves it on. A slope pushes up or down as well. Who
/// is only kept in a plane, as in a flat game, is put much less far.
bool Body::runsIntoObstacle(const PhPose& formerPose) const {
    constexpr float kLeastShare = 0.6f;
    constexpr float kSteepestWay = 0.1f;
    constexpr float kLeastPut = 0.002f;
    const PhVec3 down = getScene().getGravity().unit();
    const PhVec3 placeBefore = (formerPose * massLocalPose.inverse()).p;
    const PhVec3 put = step.actorPose.p - placeBefore;
    const PhVec3 levelPut = put - down * dot(put, down);
    const PhVec3 way = placeBefore - hold.place;
    const float fall = dot(way, down);
    const PhVec3 levelWay = way - down * fall;
    return levelPut.lengthSquared() > square(kLeastPut) &&
           dot(levelWay, levelPut) < -kLeastShare * levelPut.lengthSquared() &&
           square(fall) < square(kSteepestWay) * levelWay.lengthSquared();
}

void Body::placeActor(const PhPose& pose) {
    step.actorPose = pose;
    ++step.poseStamp;
    step.comPose = pose * massLocalPose;
    step.comPose.q = step.comPose.q.unit();
    poseDirty = true;
    getScene().movedBodies.add(*this);
}

void Body::moveComPose(const PhPose& pose) {
    if (pose != step.comPose) placeActor(pose * massLocalPose.inverse());
}

void Body::moveGlobalPose(const PhPose& pose) {
    moveGlobalPosition(pose.p);
    moveGlobalOrientation(pose.q);
}

void Body::moveGlobalPosition(const PhVec3& position) {
    targetPosition = position;
    getScene().movedBodies.add(*this);
}

void Body::moveGlobalOrientation(const PhQuat& orientation) {
    targetOrientation = orientation;
    getScene().movedBodies.add(*this);
}

void Body::setLinearVelocity(const PhVec3& linear) {
    // Who throws it means the speed. Who stops it, or steers it and leaves its fall as it is, may go on holding it.
    constexpr float kRounding = 1e-3f;
    const float fallChange = dot(linear - published.velocity.linear, getScene().getGravity().unit());
    if (!linear.isZero()) {
        if (std::fabs(fallChange) > kRounding) hold.letGo();
        holdAgainstJoints(false);
    }
    notePush(linear);
    published.velocity.linear = linear;
    setAtomVelocity({linear, step.velocity.angular});
}

void Body::setAngularVelocity(const PhVec3& angular) {
    noteSteering(angular);
    published.velocity.angular = angular;
    setAtomVelocity({step.velocity.linear, angular});
}

void Body::noteSteering(const PhVec3& turn) {
    constexpr float kLeastShare = 0.1f;
    const float leastTurn = kLeastShare * turn.length();
    for (int axis = 0; axis < 3; ++axis) hold.steeredAxes |= std::fabs(turn[axis]) > leastTurn ? 1 << axis : 0;
    if (bearsJoints) sendFrozenTurns();
}

void Body::notePush(const PhVec3& push) {
    constexpr float kLeastPush = 1e-3f;
    hold.isPushed |= cross(push, getScene().getGravity().unit()).lengthSquared() > square(kLeastPush);
}

void Body::setAtomVelocity(const DynVelocity& value) {
    step.velocity = value;
    velocityDirty = true;
    getScene().movedBodies.add(*this);
}

DynVelocity Body::perUnitMass(const PhVec3& force, const PhVec3& torque) const {
    return {force * inverseMass.mass,
            step.comPose.rotate(multiply(step.comPose.inverseRotate(torque), inverseMass.inertia))};
}

void Body::addForceAndTorque(const PhVec3& force, const PhVec3& torque, PhForceMode mode) {
    using enum PhForceMode;
    const DynVelocity change = isForce(mode) ? perUnitMass(force, torque) : DynVelocity{force, torque};
    noteSteering(change.angular);
    notePush(change.linear);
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

void Body::setMassLocalPose(const PhPose& pose) {
    const PhPose spread = massLocalPose.inverseTimes(pose);
    // Joints lose the strength that they have gathered when it changes.
    if (std::exchange(massLocalPose, pose) != pose) ++massPoseStamp;
    const PhPose formerPose = step.comPose;
    const bool isPutToo = poseDirty && spreadPose != formerPose;
    placeActor(step.actorPose);
    if (isPutToo) {
        DynAtomState state;
        DynAtomGetVec(atom, state);
        spreadPose = spreadPose.value_or(state.pose) * spread;
    } else {
        spreadPose = step.comPose;
    }
    DynAtomHoldAt(atom, formerPose, step.comPose, DynShift::kMass);
    if (sweptMotion) sweptMotion->restart();
    for (const auto& shape : getShapes()) shape->updateLowLevelPose();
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

void Body::sendMassProperties() {
    const bool kinematic = isKinematic();
    DynAtomSetVec(atom, kinematic ? DynInverseMass{} : inverseMass);
    DynAtomSetVec(atom, kinematic ? DynDamping{} : damping);
    DynAtomSetVec(atom, kinematic ? DynSpeedLimits{} : DynSpeedLimits{.angular = std::sqrt(maxAngularVelocitySquared)});
    sendFrozenTurns();
}

void Body::sendFrozenTurns() {
    constexpr uint32_t kAllAxes = 7;
    uint32_t frozenTurns = bearsJoints ? kAllAxes & ~hold.steeredAxes : turnHold.axes;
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
    setKinematic(flags.has(kKinematic));
    bodyFlags = flags;
    sendFrozenTurns();
    getScene().forcedBodies.add(*this);
    // What was held may hang in the air.
    if (letsGo) wakeUp();
}

void Body::setKinematic(bool on) {
    if (on == isKinematic()) return;
    if (kinematicState == KinematicState::kLate) placeActor(arrivalPose);
    bodyFlags.set(PhBodyFlag::kKinematic, on);
    targetPosition.reset();
    targetOrientation.reset();
    poseBeforePut.reset();
    kinematicState = KinematicState::kResting;
    hold.place = step.actorPose.p;  // Where it was held before no longer counts.
    pendingForces = {};
    holdAgainstJoints(false);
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

void Body::setWakeCounter(float counter) {
    published.asleep = counter < 0;
    wakeCounter = std::max(counter, 0.0f);
    if (wakeCounter == 0) getScene().getFwScene().noteReadyActor();
    sleepRequestStamp = published.asleep ? std::optional(getScene().getStepStamp()) : std::nullopt;
    setSleepRequested(published.asleep);
    setActive(!published.asleep);
}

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

bool Body::notePut(const PhVec3& way, const PhVec3& wayInAll, float seconds) {
    const PhVec3 down = getScene().getGravity().unit();
    const Puts put{dot(way, down), dot(wayInAll, down), seconds, step.actorPose.inverseRotate(way),
                   step.actorPose.inverseRotate(wayInAll)};
    hold.puts = {hold.puts.way + put.way, hold.puts.wayInAll + put.wayInAll, hold.puts.seconds + seconds,
                 hold.puts.localWay + put.localWay, hold.puts.localWayInAll + put.localWayInAll};
    hold.wayAside += way - down * put.way;
    hold.isNoted = true;
    // What was sent elsewhere and is kept there is not yet known as held.
    return hold.isOn || (put.wayInAll == 0 && put.way != 0);
}

void Body::judgePuts() {
    constexpr float kLongestPause = 0.4f;
    constexpr float kKeptShare = 0.9f;
    constexpr float kLeastVotes = 2;
    constexpr float kDoubt = 2;
    constexpr float kMuchSteadier = 7;
    constexpr float kRounding = 0.005f;
    constexpr float kLeastFall = 3;
    const auto [way, wayInAll, seconds, localWay, localWayInAll] = std::exchange(hold.puts, {});
    if (seconds == 0 || seconds > kLongestPause) return hold.letGo();
    // A frame may also take long. What is held is so as much as before.
    if (seconds > kLongestFrame) return;
    float change = std::fabs(way / seconds - std::exchange(hold.speed, way / seconds));
    const float localChange = (localWay / seconds - std::exchange(hold.localVelocity, localWay / seconds)).length();
    float changeInAll = std::fabs(wayInAll / seconds - std::exchange(hold.speedInAll, wayInAll / seconds));
    const float localChangeInAll =
        (localWayInAll / seconds - std::exchange(hold.localVelocityInAll, localWayInAll / seconds)).length();
    // The ground, not the script, says how high a car is that drives on it. And where it leaps, a script that only
    // moves it on along its nose leaves it to fall.
    const PhVec3& gravity = getScene().getGravity();
    const bool isLeftToFall = localChange < gravity.length() * seconds / 2;
    const float fallSpeed = dot(step.velocity.linear, gravity.unit());
    if (!hold.isOn && (isLeftToFall || (fallSpeed < kLeastFall && isTouchingBelow()))) {
        hold.votes = 0;
        return;
    }
    // A lake may have held what a script now drives up its bank, steadily along a nose that rises. What flies along its
    // nose by a path is as steady in both, and what runs into a wall keeps its height.
    if (hold.isOn && kMuchSteadier * localChange < localChangeInAll) {
        change = localChange;
        changeInAll = std::min(changeInAll, localChangeInAll);
    }
    // What speeds up against its weight, such as a rocket, looks a little like it. In doubt all stays as it was.
    changeInAll *= hold.isOn ? 1 / kDoubt : kDoubt;
    hold.votes = hold.votes * kKeptShare + (changeInAll - change) / (changeInAll + change + kRounding);
    // Who leaves the height alone lets it fall at once.
    const bool isLeftAlone = std::max(std::fabs(hold.speed), change) < kRounding;
    if (isLeftAlone && std::fabs(hold.speedInAll) > kRounding) hold.votes = std::max(hold.votes, 0.0f);
    hold.isOn = hold.votes < (hold.isOn ? 0 : -kLeastVotes);
}

void Body::loseUndoneFall(const PhPose& poseBefore) {
    constexpr float kTolerance = 0.005f;
    constexpr float kLeastWay = 1e-4f;
    constexpr float kLongestSilence = 1;
    const double now = getScene().getSimulatedTime();
    const auto sinceLast = static_cast<float>(now - std::exchange(hold.time, now));
    const PhVec3 placeBefore = (poseBefore * massLocalPose.inverse()).p;
    const PhVec3 shift = step.actorPose.p - placeBefore;
    const PhVec3 way = placeBefore - std::exchange(hold.place, step.actorPose.p);
    const PhVec3 down = getScene().getGravity().unit();
    judgePuts();
    const PhVec3& groundShift = getScene().getGroundShift();
    if (distanceSquared(shift, groundShift) < square(kTolerance) * shift.lengthSquared()) hold.letGo();
    if (const float speed = dot(step.velocity.linear, down); hold.isOn && speed > 0) {
        setAtomVelocity({step.velocity.linear - down * speed, step.velocity.angular});
    }

    // What the script leaves alone but for its height is drawn along by its joints. That shows only once they do.
    const auto isAside = [&](const PhVec3& vector) { return cross(vector, down).lengthSquared() > square(kLeastWay); };
    // What is held may not move aside at all, and that tells nothing new. But now and then it is tried out: the script
    // may have left off.
    hold.silence = bearsJoints && !isAside(way) && !isAside(shift) ? hold.silence + sinceLast : 0;
    const bool isPushed = std::exchange(hold.isPushed, false);
    const bool hasOwnWay = isAside(std::exchange(hold.wayAside, {}));
    if (hold.silence == 0 || hold.silence > kLongestSilence) hold.isPutAside = hasOwnWay && !isPushed;
    const bool isMoved = (way + shift).lengthSquared() > square(kLeastWay);
    const bool hasJoint = getNbInteractions(InteractionType::kJoint) > 0;
    holdAgainstJoints(hold.isOn && hasJoint && (hold.isPutAside || !(isAside(way) || isDrawnAcross(down))) &&
                      (bearsJoints || isMoved || isStretched()));
    const bool isDriven = hold.isPutAside && sinceLast < kLongestFrame;
    if (!bearsJoints) towJoints(isDriven);
    // Its load cannot brake it, so it must not speed it up either.
    if (bearsJoints && hold.isPutAside) setAtomVelocity({{}, step.velocity.angular});
}

bool Body::isAsPut() const {
    return hold.isOn && !bearsJoints && hold.time > getScene().getFrameStart();
}

/// A frame may have two steps, and the script puts it back only after both. If it fell on in the second one, its load
/// would do so, too, and get ever deeper into it. It keeps its speed: a force may just have thrown it down.
void Body::stayAsPut() {
    if (!isAsPut()) return;
    const PhVec3 down = getScene().getGravity().unit();
    const float fall = std::max(dot(step.actorPose.p - hold.place, down), 0.0f);
    placeActor({step.actorPose.q, step.actorPose.p - down * fall});
}

bool Body::isTouching() const {
    return std::ranges::any_of(getShapes(), [](const auto& shape) { return shape->isTouching(); });
}

bool Body::isTouchingBelow() const {
    const PhVec3 down = getScene().getGravity().unit();
    const float depth = dot(step.comPose.p, down);
    return std::ranges::any_of(getShapes(), [&](const auto& shape) { return shape->isTouchingBeyond(depth, down); });
}

bool Body::isStretched() const {
    constexpr float kMostShare = 0.15f;
    const PhVec3& inertia = inverseMass.inertia;
    const float squaredSize = inverseMass.mass / std::max(std::min({inertia.x, inertia.y, inertia.z}), FLT_MIN);
    return std::ranges::any_of(getInteractions(), [&](const FwInteraction* interaction) {
        if (interaction->getType() != InteractionType::kJoint) return false;
        const Joint& joint = jointOf(*interaction);
        return distanceSquared(joint.getWorldAnchor(0), joint.getWorldAnchor(1)) > square(kMostShare) * squaredSize;
    });
}

bool Body::hasRunningMotor() const {
    return std::ranges::any_of(getInteractions(), [](const FwInteraction* interaction) {
        return interaction->getType() == InteractionType::kJoint && jointOf(*interaction).isDriving();
    });
}

bool Body::isDrawnAcross(const PhVec3& direction) const {
    constexpr float kLeastSpeed = 0.01f;
    const auto moves = [&](const Body& body) {
        if (body.isKinematic()) return body.isActive();
        const bool isPut = body.hold.isPutAside && getScene().getSimulatedTime() - body.hold.time < kLongestFrame;
        return isPut || cross(body.step.velocity.linear, direction).lengthSquared() > square(kLeastSpeed);
    };
    return std::ranges::any_of(getInteractions(), [&](const FwInteraction* interaction) {
        if (interaction->getType() != InteractionType::kJoint) return false;
        const Body* other = static_cast<const RbActor&>(interaction->getOtherActor(*this)).getBody();
        return other && moves(*other);
    });
}

void Body::holdAgainstJoints(bool on) {
    if (std::exchange(bearsJoints, on) == on) return;
    towJoints(on);
    sendFrozenTurns();
}

void Body::towJoints(bool on) {
    const DynHold hold = !on ? DynHold::kNone : bearsJoints ? DynHold::kInAir : DynHold::kDriven;
    if (std::exchange(jointHold, hold) != hold) DynAtomSetInt(atom, DynAtomInt::kHold, static_cast<uint32_t>(hold));
}

void Body::applyKinematicTarget(const SubstepTime& time) {
    if (!isKinematic()) {
        if (!poseBeforePut) return stayAsPut();
        // Once, however many frames there were since the last step.
        const PhPose formerPose = *std::exchange(poseBeforePut, std::nullopt);
        if (step.comPose.q != formerPose.q) noteTurn(formerPose);
        loseUndoneFall(formerPose);
        return;
    }
    if (!time.isFirst) return;

    // A belt is set back and moves on, and must not take its load back. What is only put elsewhere is a platform, and
    // takes its load along as far as friction can.
    if (const std::optional<PhPose> formerPose = std::exchange(poseBeforePut, std::nullopt)) {
        const bool isPlatform = getDestination() == step.actorPose;
        DynAtomHoldAt(atom, *formerPose, step.comPose, isPlatform ? DynShift::kPlatform : DynShift::kBody);
    }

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
    const float inverseTime = isLate ? 1 / (1 / time.inverseCallTime + time.carriedTime) : time.inverseCallTime;
    if (arrivalPose == step.actorPose) return setAtomVelocity({});  // And not what rounding makes of it.
    setAtomVelocity({(arrivalPose.transform(massLocalPose.p) - step.comPose.p) * inverseTime,
                     rotationBetween(step.actorPose.q, arrivalPose.q) * inverseTime});
}

PhPose Body::getDestination() const {
    const PhPose& former = kinematicState == KinematicState::kLate ? arrivalPose : step.actorPose;
    return {targetOrientation.value_or(former.q), targetPosition.value_or(former.p)};
}

void Body::sendPoseAndVelocity() {
    const PhVec3 latestWay = std::exchange(ownWay, {});
    if (std::exchange(poseDirty, false))
        DynAtomSetPose(atom, step.comPose, latestWay, std::exchange(spreadPose, std::nullopt));
    if (std::exchange(velocityDirty, false)) DynAtomSetVec(atom, step.velocity);
}

void Body::weighForces(float callTime) {
    const DynAcceleration acceleration = std::exchange(pendingForces.acceleration, {});
    pendingForces.smoothVelocityChange.linear += acceleration.linear * callTime;
    pendingForces.smoothVelocityChange.angular += acceleration.angular * callTime;
}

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

bool Body::stepsAlone() const {
    using enum PhBodyFlag;
    return !bodyFlags.has({kKinematic, kFrozenPosition, kFrozenRotation}) && !sweptMotion && !(sleep.damping > 0) &&
           !isAsPut();
}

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
        if (isAsPut()) getScene().movedBodies.add(*this);
        if (jointHold != DynHold::kNone && getScene().getSimulatedTime() - hold.time > kLongestFrame) {
            holdAgainstJoints(false);
            towJoints(false);
        }
        if (turnHold.stepsLeft > 0 && --turnHold.stepsLeft == 0 && std::exchange(turnHold.axes, 0) != 0) {
            sendFrozenTurns();
        }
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
    poseDirty = true;
    setAtomVelocity(remaining);
}

void Body::updateSleep(const PhPose& previousComPose, float dt) {
    const bool usesEnergy = bodyFlags.has(PhBodyFlag::kEnergySleepTest);
    if (usesEnergy && wakeCounter < kDozeInterval) runEnergySleepTest(previousComPose, dt);

    // What is being parted from a body that it is deep in moves, although it has no velocity.
    constexpr float kPartingFactor = 4;
    const float squaredMotion = distanceSquared(step.comPose.p, previousComPose.p);
    const bool isParting = squaredMotion > kPartingFactor * sleep.linearVelocitySquared * square(dt);

    const bool isMoving = (isSlow() ? isParting : !staysPut(previousComPose, dt)) ||
                          isSettingOff(previousComPose, dt) || isSwinging(dt) || isTurningBack(dt);
    if (!usesEnergy && isMoving) {
        wakeUp();
        dozeOrientation = step.comPose.q;
    } else if (wakeCounter > dt) {
        wakeCounter -= dt;
    } else {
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
    const float energy = 0.5f * (energySleepMotion.linear.lengthSquared() + inverseMass.mass * angularTerm);
    const auto pairs = static_cast<float>(1 + getNbShapePairs() + getNbInteractions(InteractionType::kJoint));
    const float threshold = pairs * sleep.energyThreshold;
    if (energy <= threshold) return;

    wakeUp(dt * pairs + std::min(energy / threshold, 2.0f) * kDozeInterval);
    energySleepMotion = {};
}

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
    const float gain = dot(step.comPose.p - previousComPose.p, way) / dt - meanSpeed;
    return std::min(meanSpeed, gain) > kNoticeableShare * std::sqrt(sleep.linearVelocitySquared);
}

// A swing is as slow as a sleeper whenever it turns, and a small one always. It still covers some ground. What turns
// about a hinge near its middle, such as a stage or a needle, covers an angle instead. But so do the wheels of a braked
// car, which creep.
bool Body::isSwinging(float dt) {
    constexpr float kNoticeableShare = 0.1f;
    if (wakeCounter > kDozeInterval) dozeMiddle = step.comPose.p;
    if (wakeCounter > dt || wakeCounter == 0 || getNbInteractions(InteractionType::kJoint) == 0) return false;
    const float way = distance(dozePosition, dozeMiddle) + distance(dozeMiddle, step.comPose.p);
    const float turn = rotationBetween(dozeOrientation, step.comPose.q).length();
    return way > kNoticeableShare * std::sqrt(sleep.linearVelocitySquared) * kDozeInterval ||
           (turn > kNoticeableShare * std::sqrt(sleep.angularVelocitySquared) * kDozeInterval &&
            (hasRunningMotor() || !isTouchingBelow()));
}

// What is knocked nearly over is as slow as a sleeper where it turns back, and must not stay on its edge. Its pace
// changes all the time. So does that of a tower that sways, but that is to sleep.
bool Body::isTurningBack(float dt) const {
    constexpr float kNoticeableShare = 0.05f;
    if (wakeCounter > dt || wakeCounter == 0 || getNbInteractions(InteractionType::kJoint) != 0) return false;
    const PhVec3 way = step.comPose.p - dozeMiddle;
    const float wayOfOneStep = way.length() * dt / kDozeInterval;  // By which the two halves may differ.
    return distance(way, dozeMiddle - dozePosition) >
               kNoticeableShare * std::sqrt(sleep.linearVelocitySquared) * kDozeInterval + wayOfOneStep &&
           std::ranges::none_of(getShapes(), [](const auto& shape) { return shape->isTouchingDynamicBody(); });
}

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
        published.poseStamp = ++step.poseStamp;
        ++step.poseStamp;
    } else if (published.poseStamp != step.poseStamp) {
        published.actorPose = step.actorPose;
        published.poseStamp = step.poseStamp;
    }
}

}  // namespace ph

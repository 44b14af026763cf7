#include "physics/dynamics/bodies/SimBodyAtom.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "physics/dynamics/constraints/SimConstraintBase.h"
#include "physics/dynamics/contacts/SimContactManager.h"
#include "physics/foundation/VectorCode.h"
#include "physics/foundation/math/Repeatable.h"
#include "physics/foundation/math/RotationVector.h"

namespace ph {
namespace {

float squareOfLimit(float limit) {
    constexpr float kLargestSquarable = 1.8446743e19f;
    return limit < kLargestSquarable ? limit * limit : FLT_MAX;
}

// Damping takes its share of the former speed only. Of the whole, it would also take a share of each force, and what is
// damped strongly would hang in the air. Where it takes all, it leaves the speed at which it bears the force.
inline PhVec3 damp(const PhVec3& velocity, float damping, float dt) {
    return velocity * std::max(1 - damping * dt, 0.0f);
}

inline PhVec3 gainOf(const PhVec3& acceleration, float damping, float dt) {
    return damping * dt < 1 ? acceleration * dt : acceleration / damping;
}

inline PhVec3 withinLimit(const PhVec3& velocity, float maxSpeedSquared) {
    const float speedSquared = velocity.lengthSquared();
    return speedSquared > maxSpeedSquared ? velocity * std::sqrt(maxSpeedSquared / speedSquared) : velocity;
}

}  // namespace

void SimBodyAtom::init(const DynAtomDesc& desc) {
    velocity = desc.velocity;
    acceleration = desc.acceleration;
    damping = desc.damping;
    inverseMass = desc.inverseMass;
    hold = DynHold::kNone;
    isTaken = false;
    solvedInverseMass = inverseMass.mass;
    givenBack = {};
    gain = push = {};
    solverIterationCount = desc.solverIterationCount;
    contactReportThreshold = desc.contactReportThreshold;
    sleepRequested = false;
    ccdActive = false;
    frozenTurns = 0;
    trail.clear();
    ownTow.reset();
    volumes.clear();
    if (changes.poseStamps.size() <= getIndex()) changes.poseStamps.resize(getIndex() + 1);
    setMaxVelocity(desc.speedLimits);
    // Whose place it takes may have moved in this very step.
    lastMotion = {};
    wasPut = false;
    pose = desc.pose;
    setPose(desc.pose, {}, desc.pose);
}

DynSpeedLimits SimBodyAtom::getMaxVelocity() const {
    return {std::sqrt(maxLinearSpeedSquared), std::sqrt(maxAngularSpeedSquared)};
}

void SimBodyAtom::setMaxVelocity(const DynSpeedLimits& limits) {
    maxLinearSpeedSquared = squareOfLimit(limits.linear);
    maxAngularSpeedSquared = squareOfLimit(limits.angular);
}

void SimBodyAtom::setPose(const PhPose& newPose, const PhVec3& ownWay, const PhPose& before) {
    const PhVec3 shift = newPose.p - before.p;
    const auto [motion, turn] = getLastMotion();
    wasPut = wasPutElsewhere() || shift.lengthSquared() > motion.lengthSquared();
    goesOn = goesOnBy(shift);
    const bool isPlatform = wasPut && inverseMass.mass == 0;
    // What arrives where it was sent is put there only to mend the rounding.
    const PhVec3 change = rotationBetween(before.q, newPose.q);
    const bool isTurned = change.lengthSquared() > turn.lengthSquared();
    lastMotion = isPlatform ? DynVelocity() : DynVelocity{motion + shift, isTurned ? PhVec3() : turn + change};
    if (inverseMass.mass == 0 && newPose != pose) trail.add(changes, pose);
    formerPose = pose;
    putStamp = changes.dynamicsStamp;
    putShift = shift;
    putOwnWay = ownWay;
    moveTo(newPose, changes.changedVolumes);
}

/// Frames may be uneven, and need not fit the steps.
bool SimBodyAtom::goesOnBy(const PhVec3& shift) const {
    constexpr SimStamp kLongestPause = 6;
    constexpr float kMostTimes = 4;
    return changes.dynamicsStamp - putStamp <= kLongestPause * changes.stepsPerUsual && dot(shift, putShift) > 0 &&
           shift.lengthSquared() < square(kMostTimes) * putShift.lengthSquared();
}

void SimBodyAtom::updateVelocity(const SimStepSettings& step) {
    const float dt = step.dt;
    if (ownTow) ownTow->speedUp(step);
    spinBeforeForces = damp(velocity.angular, damping.angular, dt);
    const PhVec3 linear = damp(velocity.linear, damping.linear, dt) + gainOf(acceleration.linear, damping.linear, dt);
    const PhVec3 angular = spinBeforeForces + gainOf(acceleration.angular, damping.angular, dt);
    velocity = {withinLimit(linear, maxLinearSpeedSquared), withinLimit(angular, maxAngularSpeedSquared)};
    if (frozenTurns != 0) stopFrozenTurns(velocity.angular, inverseMass.inertia);
}

// The limit is for what comes out in the end. A light hub is given far more by the torque that turns its wheel.
PhVec3 SimBodyAtom::getSpinIfHarderToTurn(const PhVec3& inverseInertia, float dt) const {
    PhVec3 gain = frame.inverseRotate(gainOf(acceleration.angular, damping.angular, dt));
    for (int axis = 0; axis < 3; ++axis) {
        if (inverseMass.inertia[axis] > 0) gain[axis] *= inverseInertia[axis] / inverseMass.inertia[axis];
    }
    PhVec3 spin = withinLimit(spinBeforeForces + frame.rotate(gain), maxAngularSpeedSquared);
    if (frozenTurns != 0) stopFrozenTurns(spin, inverseInertia);
    return spin;
}

// By what the bearings would do to it, axis by axis; each then holds against the next.
void SimBodyAtom::stopFrozenTurns(PhVec3& spin, const PhVec3& localInverseInertia) const {
    PhMat33 inverseInertia = rotateDiagonalTensor(frame.M, localInverseInertia);
    for (int axis = 0; axis < 3; ++axis) {
        if ((frozenTurns >> axis & 1) == 0) continue;
        const PhVec3 response = inverseInertia.rows[axis];
        if (response[axis] > 0) {
            spin -= response * (spin[axis] / response[axis]);
            for (PhVec3& row : inverseInertia.rows) row -= response * (row[axis] / response[axis]);
        }
        spin[axis] = 0;
    }
}

void SimBodyAtom::setHold(DynHold newHold) {
    hold = newHold;
    heldPose = pose;
}

void SimBodyAtom::updateTow(float inverseDt) {
    island.tow = nullptr;
    island.tower = nullptr;
    if (hold == DynHold::kDriven || (hold != DynHold::kNone && !constraints.empty())) {
        if (!ownTow) ownTow = std::make_unique<SimTow>();
        const bool isDrive = hold == DynHold::kDriven && inverseMass.mass != 0;
        const PhPose lastHeld = std::exchange(heldPose, pose);
        // What is driven also moves by itself, and that is no way on which a script puts it.
        const PhPose& poseBefore = !isDrive ? lastHeld : wasJustPut() ? formerPose : pose;
        if (!ownTow->follow(poseBefore, pose, changes, inverseDt)) ownTow->rest(pose);
        ownTow->isDrive = isDrive;
        if (!constraints.empty() || pushesLoad()) island.tow = ownTow.get();
        return;
    }
    const SimStamp lastStep = changes.dynamicsStamp - 1;
    const bool isPut =
        isMovedByScript() && trail.isOnItsWay(lastStep, changes.stepsPerUsual) && !changes.stepLengthChanged;
    if (!isPut || constraints.empty()) return;
    if (!ownTow) ownTow = std::make_unique<SimTow>();
    const PhPose& poseBefore = trail.getPoseIn(lastStep - 1, pose);
    if (ownTow->follow(poseBefore, pose, changes, inverseDt)) island.tow = ownTow.get();
}

/// Whether a script drives it against something loose, which is to feel its speed.
bool SimBodyAtom::pushesLoad() const {
    constexpr float kLeastSpeed = 0.1f;  // Who keeps a body in the plane of a flat game hardly moves it.
    constexpr float kMostOwnShare = 0.25f;
    const PhVec3 way = toVec3(ownTow->body.velocity.linear);
    // What also moves by itself, say on a ferry, has to go on doing so.
    if (std::fabs(dot(velocity.linear, way)) > kMostOwnShare * way.lengthSquared()) return false;
    bool isPushing = false;
    managers.forEach([&](const SimConstraintBase& constraint) {
        const auto& manager = static_cast<const SimContactManager&>(constraint);
        if (isPushing || !manager.responds()) return;
        const bool isFirst = manager.getAtom0() == this;
        const SimBodyAtom* other = isFirst ? manager.getAtom1() : manager.getAtom0();
        if (!other || !other->isLoadOf(*this)) return;
        const PhVec3 normal = manager.getCallback().getDeepest().normal;
        const PhVec3 towardsThis = isFirst ? normal : -normal;
        isPushing = dot(way, towardsThis) < -kLeastSpeed && !isBorneAlong(towardsThis);
    });
    return isPushing;
}

void SimBodyAtom::findTowed() {
    island.nextTowed = nullptr;
    for (SimBodyAtom* latest = this; latest;) {
        const SimBodyAtom& holder = *std::exchange(latest, latest->island.nextTowed);
        holder.constraints.forEach([&](const SimConstraintBase& constraint) {
            if (!constraint.joinsAwakeAtoms()) return;
            SimBodyAtom* other = constraint.getAtom0() == &holder ? constraint.getAtom1() : constraint.getAtom0();
            if (other->inverseMass.mass == 0 || other->island.tower || other->island.tow) return;
            if (wasJustPut() && !island.tow->hasJustJumped()) other->isTaken = other->wasPutAlongWith(*this);
            if (other->isTaken && !isDriven()) return;
            if (other->isTaken) other->joinDrive(*this);
            other->island.tower = this;
            other->island.nextTowed = std::exchange(latest, other);
        });
    }
}

/// A child of what is driven, such as a wheel, goes along with it.
void SimBodyAtom::joinDrive(const SimBodyAtom& driven) {
    if (!ownTow) ownTow = std::make_unique<SimTow>();
    island.tow = ownTow.get();
    const auto [linear, angular] = driven.getDriveAt(pose.p);
    ownTow->isDrive = true;
    ownTow->pose = driven.island.tow->pose * (driven.pose.inverse() * pose);
    ownTow->frame = ownTow->pose.toMatrix();
    ownTow->body = {};
    ownTow->body.velocity = {toFloat4(linear), toFloat4(angular)};
}

DynVelocity SimBodyAtom::getDriveAt(const PhVec3& point) const {
    if (!isDriven()) return {};
    const auto& [linear, angular] = island.tow->body.velocity;
    return {toVec3(linear) - island.tow->slowing + cross(toVec3(angular), point - pose.p), toVec3(angular)};
}

/// Level, as its weight is not what slows it down.
PhVec3 SimBodyAtom::getDriveAhead() const {
    const PhVec3 way = toVec3(island.tow->body.velocity.linear);
    const PhVec3 down = acceleration.linear.unit();
    return way - down * dot(way, down);
}

void SimBodyAtom::startDrive() {
    SimTow& tow = *island.tow;
    PhVec3 ahead = getDriveAhead();
    const float speed = ahead.unitize();
    tow.lostSpeed = std::min(tow.lostSpeed, speed);
    tow.slowing = constraints.empty() ? ahead * tow.lostSpeed : PhVec3();
    SimSolverVelocity& solved = island.solverBody->velocity;
    solved.linear += tow.body.velocity.linear - toFloat4(ahead * tow.lostSpeed);
    solved.angular += tow.body.velocity.angular;
}

void SimBodyAtom::endDrive(const DynVelocity& motion, float dt, LowBitMap& changedVolumes) {
    SimTow& tow = *island.tow;
    const PhVec3 linear = toVec3(tow.body.velocity.linear);
    const PhVec3 angular = toVec3(tow.body.velocity.angular);
    velocity = {velocity.linear - linear, velocity.angular - angular};
    const PhVec3 ahead = getDriveAhead().unit();
    const float lost = -dot(velocity.linear, ahead);
    tow.drag = std::max(lost - tow.lostSpeed, 0.0f);
    tow.lostSpeed = std::max(lost, 0.0f);
    // How fast it goes is for the script to say. But the door of a car may swing.
    velocity.linear += ahead * (hold == DynHold::kDriven ? lost : tow.lostSpeed);
    integrate({motion.linear - linear, motion.angular - angular}, dt, changedVolumes);
}

bool SimBodyAtom::wasJustPutFarther() const {
    return wasJustPut() && std::max(putShift.lengthSquared(), rotationBetween(formerPose.q, pose.q).lengthSquared()) >
                               square(kLeastWay);
}

bool SimBodyAtom::wasPutAlongWith(const SimBodyAtom& other) const {
    const PhVec3 way = other.pose.transform(other.formerPose.inverseTransform(formerPose.p)) - formerPose.p;
    return putStamp == other.putStamp && distanceSquared(way, putShift) <= way.lengthSquared() / 4;
}

PH_VECTOR_CODE void SimBodyAtom::integrate(const DynVelocity& motion, float dt, LowBitMap& changedVolumes) {
    PhQuat orientation = motion.angular.isZero() ? pose.q : rotationOver(motion.angular, dt) * pose.q;
    // The rounding of each product would add up to a stretch.
    if (orientation != pose.q) orientation = orientation.unit();
    const PhVec3 position = pose.p + motion.linear * dt;
    lastMotion = {position - pose.p, motion.angular * dt};
    wasPut = false;
    push = {};
    // A resting body is left with a speed too small to change a float. Its bounds and contacts then still hold.
    if (position != pose.p || orientation != pose.q) moveTo({orientation, position}, changedVolumes);
}

inline PhQuat SimBodyAtom::rotationOver(PhVec3 angularVelocity, float dt) const {
    constexpr float kMaxSweptAngle = 1.5704823f;
    constexpr float kMaxAngularSpeed = 1e18f;
    constexpr float kSmallHalfAngle = 0.1f;

    // Nearly every turn is so small that three terms of the series give its sine and cosine to the last bit.
    if (const float x = angularVelocity.lengthSquared() * square(dt / 2); x < square(kSmallHalfAngle)) {
        return {angularVelocity * (dt / 2 * (1 - x * (1.0f / 6 - x * (1.0f / 120)))), 1 - x * (0.5f - x * (1.0f / 24))};
    }
    const float speed = angularVelocity.length();
    const float angle = ccdActive ? std::min(speed * dt, kMaxSweptAngle) : std::min(speed, kMaxAngularSpeed) * dt;
    return PhQuat::fromAxisAngle(angularVelocity / speed, withinTwoTurns(angle));
}

void SimBodyAtom::moveTo(const PhPose& newPose, LowBitMap& changedVolumes) {
    pose = newPose;
    frame = newPose.toMatrix();
    changes.poseStamps[getIndex()] = changes.dynamicsStamp;
    volumes.markChanged(changedVolumes);
}

}  // namespace ph

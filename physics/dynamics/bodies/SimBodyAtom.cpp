#include "physics/dynamics/bodies/SimBodyAtom.h"

#include <algorithm>
#include <cmath>

#include "physics/foundation/VectorCode.h"
#include "physics/foundation/math/Repeatable.h"
#include "physics/foundation/math/RotationVector.h"

namespace ph {
namespace {

float squareOfLimit(float limit) {
    constexpr float kLargestSquarable = 1.8446743e19f;
    return limit < kLargestSquarable ? limit * limit : FLT_MAX;
}

// Damping takes its share of the former speed only. Of the whole, it would also take a share of each force, and a
// strongly damped body would hang in the air. Where it takes all, it leaves the speed at which it bears the force.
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
    solvedInverseMass = inverseMass.mass;
    givenBack = {};
    gain = push = {};
    solverIterationCount = desc.solverIterationCount;
    contactReportThreshold = desc.contactReportThreshold;
    sleepRequested = false;
    ccdActive = false;
    frozenTurns = 0;
    volumes.clear();
    if (changes.poseStamps.size() <= getIndex()) changes.poseStamps.resize(getIndex() + 1);
    setMaxVelocity(desc.speedLimits);
    // The atom whose place it takes may have moved in this very step.
    lastMotion = {};
    putStamp = 0;
    moveTo(desc.pose, changes.changedVolumes);
}

DynSpeedLimits SimBodyAtom::getMaxVelocity() const {
    return {std::sqrt(maxLinearSpeedSquared), std::sqrt(maxAngularSpeedSquared)};
}

void SimBodyAtom::setMaxVelocity(const DynSpeedLimits& limits) {
    maxLinearSpeedSquared = squareOfLimit(limits.linear);
    maxAngularSpeedSquared = squareOfLimit(limits.angular);
}

void SimBodyAtom::putFrom(const PhPose& before, const PhPose& newPose) {
    const auto [way, turn] = getLastMotion();
    lastMotion = {way + newPose.p - before.p, turn + rotationBetween(before.q, newPose.q)};
    moveTo(newPose, changes.changedVolumes);
}

void SimBodyAtom::put(const PhPose& before, const PhPose& newPose) {
    if (newPose != before) putStamp = changes.dynamicsStamp;
    putFrom(before, newPose);
}

void SimBodyAtom::updateVelocity(const SimStepSettings& step) {
    const float dt = step.dt;
    spinBeforeForces = damp(velocity.angular, damping.angular, dt);
    const PhVec3 linear = damp(velocity.linear, damping.linear, dt) + gainOf(acceleration.linear, damping.linear, dt);
    const PhVec3 angular = spinBeforeForces + gainOf(acceleration.angular, damping.angular, dt);
    velocity = {withinLimit(linear, maxLinearSpeedSquared), withinLimit(angular, maxAngularSpeedSquared)};
    if (frozenTurns != 0) stopFrozenTurns(velocity.angular, inverseMass.inertia);
}

// The limit is for the final speed. A light hub is given far more by the torque that turns its wheel.
PhVec3 SimBodyAtom::getSpinIfHarderToTurn(const PhVec3& inverseInertia, float dt) const {
    PhVec3 gain = frame.inverseRotate(gainOf(acceleration.angular, damping.angular, dt));
    for (int axis = 0; axis < 3; ++axis) {
        if (inverseMass.inertia[axis] > 0) gain[axis] *= inverseInertia[axis] / inverseMass.inertia[axis];
    }
    PhVec3 spin = withinLimit(spinBeforeForces + frame.rotate(gain), maxAngularSpeedSquared);
    if (frozenTurns != 0) stopFrozenTurns(spin, inverseInertia);
    return spin;
}

// As the bearings would, axis by axis; each then holds against the next.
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

PH_VECTOR_CODE void SimBodyAtom::integrate(const DynVelocity& motion, float dt, LowBitMap& changedVolumes) {
    PhQuat orientation = motion.angular.isZero() ? pose.q : rotationOver(motion.angular, dt) * pose.q;
    // The rounding of each product would add up to a stretch.
    if (orientation != pose.q) orientation = orientation.unit();
    const PhVec3 position = pose.p + motion.linear * dt;
    lastMotion = {position - pose.p, motion.angular * dt};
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

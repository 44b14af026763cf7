#include "physics/dynamics/bodies/SimTow.h"

#include <algorithm>
#include <cfloat>
#include <utility>

#include "physics/dynamics/solver/rows/SimRowContext.h"
#include "physics/foundation/math/RotationVector.h"

namespace ph {

bool SimTow::follow(const PhPose& formerPose, const PhPose& newPose, const SimChangeLog& changes, float inverseDt) {
    isDrive = false;
    const SimStamp step = changes.dynamicsStamp;
    if (std::exchange(lastStep, step) + 1 != step) {
        travel = {};
        hasJumped = false;
    }
    const DynVelocity shift{newPose.p - formerPose.p, rotationBetween(formerPose.q, newPose.q)};
    // What jumps once, say because the world is shifted or a hand takes hold elsewhere, goes on as before. A second
    // jump begins another way, even if steps without a frame lie between the two.
    const bool jumps = isJump(shift);
    const bool goesOn = jumps && !hasJumped;
    if (jumps && hasJumped) travel = {};
    travel.add(goesOn ? travel.get() : shift, changes.stepsPerUsual);
    if (!shift.linear.isZero() || !shift.angular.isZero()) hasJumped = goesOn;
    if (!travel.isUnderWay()) return false;

    const auto& [linear, angular] = travel.get();
    const PhQuat back = turnedBy(PhQuat(), -angular);
    const PhVec3 way = back.rotate(linear);
    pose = {(back * newPose.q).unit(), newPose.p - way - travel.getLead()};
    frame = pose.toMatrix();
    body = {};
    body.velocity = {toFloat4(way * inverseDt), toFloat4(angular * inverseDt)};
    return true;
}

void SimTow::rest(const PhPose& heldPose) {
    pose = heldPose;
    frame = pose.toMatrix();
    body = {};
}

void SimTow::speedUp(const SimStepSettings& step) {
    constexpr float kPullPerWeight = 3;
    const float gain = step.gravity > 0 ? kPullPerWeight * step.gravity * step.dt : FLT_MAX;
    // Against a steady drag, it sets off faster by as much as that will take again.
    lostSpeed = std::max(lostSpeed - gain, -std::exchange(drag, 0.0f));
}

/// What goes or turns much farther at once than before.
bool SimTow::isJump(const DynVelocity& way) const {
    constexpr float kLeastWay = 0.1f;
    constexpr float kLeastTurn = 0.3f;
    constexpr float kMostTimes = 12;
    if (way.linear.lengthSquared() > square(kLeastWay) && !travel.hasGoneAsFar(way.linear)) return true;
    return way.angular.lengthSquared() >
           std::max(square(kLeastTurn), square(kMostTimes) * travel.get().angular.lengthSquared());
}

}  // namespace ph

/*
 * Undoes part of each solid's turn about its own centre, but leaves the way they travelled to the
 * caller.
 */
#include "physics/collision/LowMotion.h"

#include "physics/foundation/math/RotationVector.h"

namespace ph {
namespace {

LowCachedTransform turnedBack(const LowCachedTransform& pose, const LowMotion::Turn& turn, float share) {
    if (turn.rotation.isZero()) return pose;
    const PhMat33 back(turnedBy(PhQuat(), turn.rotation * -share));
    // Position and axes turn together, so the point at `center` stays where it is now.
    return {back * pose.M, turn.center + back * (pose.t - turn.center)};
}

}  // namespace

std::array<LowCachedTransform, 2> LowMotion::turnBack(const std::array<LowCachedTransform, 2>& poses,
                                                      float share) const {
    return {turnedBack(poses[0], turns[0], share), turnedBack(poses[1], turns[1], share)};
}

}  // namespace ph

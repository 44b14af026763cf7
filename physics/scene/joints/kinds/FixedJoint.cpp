#include "physics/scene/joints/kinds/FixedJoint.h"

#include <algorithm>

#include "physics/scene/joints/JointSides.h"

namespace ph {
namespace {

/// How fast an impulse turns it, about whichever axis it does so fastest.
float getEaseOfTurning(const Body* body) {
    if (BodyIsFixed(body)) return -1;
    const PhVec3& inverse = body->getInverseInertia();
    return std::max({inverse.x, inverse.y, inverse.z});
}

}  // namespace

void FixedJoint::onLoaded() {
    restPose = actorPoseOf(getBodies()[0]).inverseTimes(actorPoseOf(getBodies()[1]));
}

void FixedJoint::createLowLevel() {
    constexpr size_t kFirstAngularRow = 3;
    constexpr float kMaxAngularError = 0.4f;
    holdOrientation(kFirstAngularRow, restPose.q, kMaxAngularError);

    // By a long arm, the weld's forces would fling a light body about. So they hold it at its centre of mass.
    const auto [body0, body1] = getBodies();
    const PhVec3 onSide1 = getEaseOfTurning(body0) > getEaseOfTurning(body1)
                               ? restPose.inverseTransform(body0->getMassLocalPose().p)
                               : body1->getMassLocalPose().p;
    const std::array points{(actorPoseOf(body0) * restPose).transform(onSide1), actorPoseOf(body1).transform(onSide1)};
    for (int axis = 0; axis < 3; ++axis) holdPoints(axis, points, PhVec3::unitAxis(axis));
}

}  // namespace ph

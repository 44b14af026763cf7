#include "physics/scene/joints/kinds/FixedJoint.h"

#include "physics/scene/joints/JointSides.h"

namespace ph {

void FixedJoint::onLoaded() {
    restPose = actorPoseOf(getBodies()[0]).inverseTimes(actorPoseOf(getBodies()[1]));
}

void FixedJoint::createLowLevel() {
    constexpr size_t kFirstAngularRow = 3;
    constexpr float kMaxAngularError = 0.4f;
    holdOrientation(kFirstAngularRow, restPose.q, kMaxAngularError);

    // The weld sits at a centre of mass, where its forces turn that body least.
    const auto [body0, body1] = getBodies();
    const PhVec3 onSide1 = body1 ? body1->getMassLocalPose().p : restPose.inverseTransform(body0->getMassLocalPose().p);
    const std::array points{(actorPoseOf(body0) * restPose).transform(onSide1), actorPoseOf(body1).transform(onSide1)};
    for (int axis = 0; axis < 3; ++axis) holdPoints(axis, points, PhVec3::unitAxis(axis));
}

}  // namespace ph

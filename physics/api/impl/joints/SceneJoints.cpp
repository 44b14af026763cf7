#include "physics/api/impl/joints/SceneJoints.h"

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/joints/ApiJointKinds.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

SceneJoints::SceneJoints(ApiScene& owner) : scene(owner) {}

SceneJoints::~SceneJoints() = default;

const char* SceneJoints::findFault(const PhJointDesc& desc) const {
    const auto [first, second] = desc.actor;
    if (first && second && !first->isDynamic() && !second->isDynamic()) {
        return "at least one of the two actors must be dynamic!";
    }
    if (!desc.isValid()) return "desc.isValid() fails!";
    if (first && second && &ApiActor::coreOf(*first).getCoreScene() != &ApiActor::coreOf(*second).getCoreScene()) {
        return "hardware and software actors may not be jointed together!";
    }
    return &(first ? first : second)->getScene() != &scene ? "the actors must be in this scene!" : nullptr;
}

PhJoint* SceneJoints::create(const PhJointDesc& desc) {
    if (const char* fault = findFault(desc)) {
        reportRefusal("ApiScene", "createJoint", fault);
        return nullptr;
    }
    Scene& coreScene = ApiActor::coreOf(*desc.actor[desc.actor[0] ? 0 : 1]).getCoreScene();
    ApiJoint& joint = joints.add(makeApiJoint(scene, coreScene, desc));
    count.add(1);
    resetIterator();
    return &joint;
}

void SceneJoints::release(PhJoint& joint) {
    ApiJoint* found = joints.find(&joint);
    if (!found)
        return PhFoundationReport(PhErrorCode::kInvalidOperation, "Scene::removeJoint: joint is not in the scene.");
    if (&joint == reportedJoint) reportedJoint = nullptr;
    joints.remove(*found);
    count.add(-1);
    resetIterator();
}

PhJoint* SceneJoints::next() {
    while (remaining != 0) {
        ApiJoint& joint = *joints.all()[--remaining];
        if (joint.getCoreJoint().isInScene()) return &joint;
    }
    return nullptr;
}

void SceneJoints::fireJointBreaks(Scene& coreScene, PhUserNotify* notify) {
    while (const Joint* broken = coreScene.getJoints().takeBrokenJoint()) {
        if (!notify) continue;
        reportedJoint = broken->getPhJoint();
        reportingBreak = true;
        const bool unwanted = notify->jointBroken(broken->getBreakingImpulse(), *reportedJoint);
        reportingBreak = false;
        if (PhJoint* joint = std::exchange(reportedJoint, nullptr); joint && unwanted) scene.releaseJoint(*joint);
    }
}

void SceneJoints::visualize(DebugGeometryBuffer& buffer) const {
    for (const auto& joint : joints.all()) {
        const Joint& core = joint->getCoreJoint();
        if (core.isInScene() && core.getCommonSettings().jointFlags.has(PhJointFlag::kVisualization))
            joint->visualize(buffer);
    }
}

}  // namespace ph

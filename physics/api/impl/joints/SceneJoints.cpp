/*
 * Creates, releases, iterates and draws the joints of one public scene, and passes joint breaks on
 * to the user. A descriptor goes through `refusesDesc` before `makeApiJoint` builds the joint in
 * the core scene of its actors. Creating and releasing both reset the iterator, since `next`
 * indexes the list directly. `reportedJoint` links `fireJointBreaks` to `release`, so that a joint
 * released by the callback is not touched again.
 */
#include "physics/api/impl/joints/SceneJoints.h"

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/joints/ApiJointKinds.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

SceneJoints::SceneJoints(ApiScene& owner) : scene(owner) {}

SceneJoints::~SceneJoints() = default;

bool SceneJoints::refusesDesc(const PhJointDesc& desc) const {
    const auto refuse = [](const char* reason) {
        reportRefusal("ApiScene", "createJoint", reason);
        return true;
    };
    const auto [first, second] = desc.actor;
    if (first && second && !first->isDynamic() && !second->isDynamic())
        return refuse("at least one of the two actors must be dynamic!");
    // Has to refuse a descriptor without actors, because the last check dereferences whichever
    // actor is not null.
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("ApiScene", "createJoint", "desc.isValid() fails!", fault);
        return true;
    }
    if (first && second && &ApiActor::coreOf(*first).getCoreScene() != &ApiActor::coreOf(*second).getCoreScene())
        return refuse("hardware and software actors may not be jointed together!");
    return &(first ? first : second)->getScene() != &scene && refuse("the actors must be in this scene!");
}

PhJoint* SceneJoints::create(const PhJointDesc& desc) {
    if (refusesDesc(desc)) return nullptr;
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

// Walks from the back: with three joints it visits indices 2, 1 and 0, then returns null until the
// iterator is reset.
PhJoint* SceneJoints::next() {
    while (remaining != 0) {
        ApiJoint& joint = *joints.all()[--remaining];
        if (joint.getCoreJoint().isInScene()) return &joint;
    }
    return nullptr;
}

void SceneJoints::fireJointBreaks(Scene& coreScene, PhUserNotify* notify) {
    while (const Joint* broken = coreScene.getJoints().takeBrokenJoint()) {
        // Breaks are taken out of the core scene even when nobody listens, so they do not wait for
        // a later call.
        if (!notify) continue;
        reportedJoint = broken->getPhJoint();
        reportingBreak = true;
        const bool unwanted = notify->jointBroken(broken->getBreakingImpulse(), *reportedJoint);
        reportingBreak = false;
        // `reportedJoint` is null here if the callback released the joint itself; releasing it
        // again would use a dead reference.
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

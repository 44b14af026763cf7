/*
 * Runs the joints' share of a substep and keeps the queue of those that broke. updateLowLevel()
 * walks the awake joints and gathers the ones that project() and checkBreaks() will need, so it
 * must come first. Broken joints then wait, across substeps if need be, until takeBrokenJoint()
 * hands them out or their destruction removes them. The lists hold plain pointers and own nothing.
 */
#include "physics/scene/joints/JointSet.h"

#include "physics/scene/Scene.h"
#include "physics/scene/joints/Joint.h"

namespace ph {

uint32_t JointSet::getNbJoints() const {
    return static_cast<uint32_t>(scene.getFwScene().getInteractions(InteractionType::kJoint).size());
}

RbActor& JointSet::getWorldActor() {
    if (worldActor == nullptr) worldActor = &scene.createStaticActor({});
    return *worldActor;
}

void JointSet::updateLowLevel() {
    projectingJoints.clear();
    breakableJoints.clear();
    for (const FwInteraction* interaction : scene.getFwScene().getActiveInteractions(InteractionType::kJoint)) {
        Joint& joint = jointOf(*interaction);
        joint.updateLowLevel();
        if (joint.getProjectionMode() != PhProjectionMode::kNone && joint.isEffective())
            projectingJoints.push_back(&joint);
        if (joint.isBreakable()) breakableJoints.push_back(&joint);
    }
}

void JointSet::project() {
    articulations.project(projectingJoints);
}

void JointSet::checkBreaks() {
    // Breaking a joint wakes its bodies, so the loop walks the list gathered before the solver and
    // not the active interactions themselves.
    for (Joint* joint : breakableJoints) {
        if (!joint->checkBreak()) continue;
        joint->awaitsReport = true;
        brokenJoints.push_back(joint);
    }
}

Joint* JointSet::takeBrokenJoint() {
    if (brokenJoints.empty()) return nullptr;
    Joint* joint = brokenJoints.back();
    brokenJoints.pop_back();
    joint->awaitsReport = false;
    return joint;
}

void JointSet::forgetBreak(Joint& joint) {
    // The flag is true exactly while the joint is in the list, which spares the others the search.
    if (joint.awaitsReport) std::erase(brokenJoints, &joint);
}

void JointSet::visualize(DebugGeometryBuffer& buffer) const {
    articulations.visualize(buffer);
    for (const FwInteraction* interaction : scene.getFwScene().getInteractions(InteractionType::kJoint)) {
        const Joint& joint = jointOf(*interaction);
        if (joint.getCommonSettings().jointFlags.has(PhJointFlag::kVisualization)) joint.visualize(buffer);
    }
}

bool jointDisablesCollision(const Body& a, const Body& b) {
    if (a.getNbInteractions(InteractionType::kJoint) == 0 || b.getNbInteractions(InteractionType::kJoint) == 0)
        return false;
    // With 5 and 2 interactions the sides swap once and the list of 2 is walked. The strict
    // comparison keeps equal sizes from swapping for ever.
    if (a.getInteractions().size() > b.getInteractions().size()) return jointDisablesCollision(b, a);

    for (const FwInteraction* interaction : a.getInteractions()) {
        if (interaction->getType() != InteractionType::kJoint || &interaction->getOtherActor(a) != &b) continue;
        const Joint& joint = jointOf(*interaction);
        if (!joint.isBroken()) return !joint.getCommonSettings().jointFlags.has(PhJointFlag::kCollisionEnabled);
    }
    return false;
}

}  // namespace ph

#include "physics/scene/joints/JointInteraction.h"

#include "physics/scene/Scene.h"
#include "physics/scene/joints/Joint.h"

namespace ph {

JointInteraction::JointInteraction(Joint& owner, RbActor& actor0, RbActor& actor1)
    : CoreInteraction(actor0, actor1, InteractionType::kJoint), joint(owner) {
    getScene().getFwScene().addInteraction(*this);
    updateIslandLink();
}

JointInteraction::~JointInteraction() {
    leaveScene();
}

void JointInteraction::updateState() {
    joint.releaseLowLevel();
    updateIslandLink();
    getScene().getJoints().getArticulations().dissolve(joint.getBodies());
}

void JointInteraction::release() {
    joint.detach();
}

// As with contacts, a resting kinematic body separates islands, and a moving one wakes the bodies that hang from it.
void JointInteraction::updateIslandLink() {
    const auto isResting = [](const Body* body) { return body != nullptr && body->isKinematic() && !body->isActive(); };
    setCounted(joint.isEffective() && std::ranges::none_of(joint.getBodies(), isResting));
}

void JointInteraction::onDeactivate() {
    joint.releaseLowLevel();
}

}  // namespace ph

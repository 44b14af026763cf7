/*
 * Notes the joints that break during a step, then sends each one's message and destroys its
 * component.
 */
#include "engine/physics/messages/BrokenJointMessage.h"

#include "engine/scene/lifetime/Destruction.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {

bool BrokenJointMessage::jointBroken(float breakingImpulse, ph::PhJoint& joint) {
    if (Joint* component = Joint::FromPhysicsJoint(joint)) {
        component->DidBreak();
        m_Events.push_back({component, breakingImpulse});
    }
    return true;
}

void BrokenJointMessage::SendMessages(float stepSeconds) {
    for (const auto& [reference, impulse] : m_Events) {
        // An earlier handler may have had this joint destroyed, hence the reference instead of a
        // pointer.
        Joint* joint = reference.GetIfLoaded();
        if (!joint) continue;
        // An impulse of 10 in a step of 0.02 s is reported as a force of 500. An inactive joint
        // sends nothing, but is destroyed all the same.
        if (joint->IsActive())
            joint->SendMessageToGameObject(messages::kOnJointBreak, MessageData::Float(impulse / stepSeconds));

        SetDisableImmediateDestruction(false);
        DestroyObjectWithChecks(joint, true);
        SetDisableImmediateDestruction(true);
    }
    m_Events.clear();
}

}  // namespace vexil

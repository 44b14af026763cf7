/*
 * Notes the trigger reports of a step and later sends them to both sides as enter, stay or exit.
 * On each side the collider's own game object hears first, then that of its body.
 */
#include "engine/physics/messages/TriggerMessage.h"

#include "engine/physics/Rigidbody.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {
namespace {

const MessageIdentifier& GetMessage(ph::PhTriggerStatus status) {
    switch (status) {
        case ph::PhTriggerStatus::kEnter: return messages::kOnTriggerEnter;
        case ph::PhTriggerStatus::kLeave: return messages::kOnTriggerExit;
        default: return messages::kOnTriggerStay;
    }
}

void Send(Component* receiver, const MessageIdentifier& message, PPtr<Collider> other) {
    // A handler told earlier may have destroyed the other collider, so it is looked up before each
    // message.
    Collider* argument = other.GetIfLoaded();
    if (!receiver || !receiver->IsActive() || !argument) return;
    receiver->SendMessageToGameObject(message, MessageData::EngineObject(ClassID::kCollider, argument));
}

void SendToSide(const Collider::Activation& side, const MessageIdentifier& message, PPtr<Collider> other) {
    Collider* collider = side.GetIfCurrent();
    if (!collider) return;
    const Rigidbody* body = collider->GetAttachedRigidbody();
    // A body on the collider's own game object is left out, or that object would be told twice.
    // The reference is taken before the first message, whose handler may destroy the body or
    // detach the collider.
    const PPtr<Rigidbody> ancestor = body && body->GetGameObject() != collider->GetGameObject() ? body : nullptr;
    Send(collider, message, other);
    Send(ancestor.GetIfLoaded(), message, other);
}

}  // namespace

void TriggerMessage::reportTrigger(ph::PhShape& trigger, ph::PhShape& other, ph::PhTriggerStatus status) {
    m_Events.push_back({Collider::FromShape(trigger), Collider::FromShape(other), &GetMessage(status)});
}

void TriggerMessage::SendMessages() {
    for (const auto& [trigger, other, message] : m_Events) {
        // Both must still be in the scene when the event's turn comes. After that `SendToSide`
        // checks the receiving side again, while the one passed as argument need only be loaded.
        if (!trigger.GetIfCurrent() || !other.GetIfCurrent()) continue;
        SendToSide(trigger, *message, other.GetCollider());
        SendToSide(other, *message, trigger.GetCollider());
    }
    m_Events.clear();
}

}  // namespace vexil

/*
 * Notes what characters hit while they move, and afterwards hands each hit to the scripts on the
 * character. It also decides which shapes stand in a character's way, by their place in the
 * hierarchy.
 */
#include "engine/physics/messages/ControllerHitReport.h"

#include "engine/physics/PhysicsConversions.h"
#include "engine/physics/colliders/CharacterController.h"
#include "engine/physics/messages/ControllerColliderHit.h"
#include "engine/scene/messages/Messages.h"

namespace vexil {

void ControllerHitReport::onShapeHit(const ph::ControllerShapeHit& hit) {
    m_Events.push_back({static_cast<CharacterController*>(hit.controller->getUserData()),
                        Collider::FromShape(*hit.shape), FromPhysics(hit.worldPos.toFloat()),
                        FromPhysics(hit.worldNormal), FromPhysics(hit.dir), hit.length});
}

bool ControllerHitReport::isObstacle(const ph::PhController& controller, const ph::PhShape& shape) const {
    const Collider* collider = Collider::FromShape(shape);
    // A shape that no collider made has no place in the hierarchy, so it blocks.
    if (!collider) return true;
    const auto* character = static_cast<const CharacterController*>(controller.getUserData());
    const auto& own = *character->FindComponent<Transform>();
    const auto& other = *collider->FindComponent<Transform>();
    const bool isCharacter = collider->GetClassID() == ClassID::kCharacterController;
    // Something carried below the character does not block it. Of what is above, only another
    // character lets it pass: a rider is not stopped by its mount's controller, but is by a plain
    // collider there.
    return !other.IsChildOf(own) && !(isCharacter && own.IsChildOf(other));
}

void ControllerHitReport::SendMessages() {
    for (const Event& event : m_Events) {
        // The cast holds because `onShapeHit` stores nothing but character controllers here.
        // Either side may have been deactivated since the hit, for instance by the handler of an
        // earlier one.
        auto* character = static_cast<CharacterController*>(event.character.GetIfCurrent());
        Collider* collider = event.collider.GetIfCurrent();
        if (!character || !collider || !gControllerHitConverter) continue;
        // A character on the ground has a hit in every frame; the collector need not hear of those that nobody reads.
        if (!character->GetGameObject()->WillHandleMessage(messages::kOnControllerColliderHit)) continue;
        ManagedObject* hit =
            gControllerHitConverter({*character, *collider, event.point, event.normal, event.direction, event.length});
        // The converter may return null, and then nothing is sent.
        if (hit) character->SendMessageToGameObject(messages::kOnControllerColliderHit, MessageData::Managed(hit));
    }
    m_Events.clear();
}

}  // namespace vexil

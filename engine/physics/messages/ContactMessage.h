#pragma once

#include <vector>

#include "engine/physics/colliders/Collider.h"
#include "engine/physics/messages/Collision.h"
#include "physics/scene/UserCallbacks.h"

namespace vexil {

/// Turns the contact reports of a step into "OnCollisionEnter", "OnCollisionStay" and "OnCollisionExit". Like
/// `TriggerMessage`, it notes them first and sends them later.
class ContactMessage final : public ph::PhUserContactReport {
public:
    /// The actor group for a game object with these `SupportedMessages`. Reports cost time, so a pair makes only those
    /// that one of its two groups asks for.
    static uint16_t GetReportGroup(uint32_t supportedMessages);
    static void RequestReports(ph::PhScene& scene);

    void reportContactPair(const ph::PhContactPair& pair, ph::PhContactPairFlags events) override;

    /// Tells both sides of each event: the game object of the body or, without one, of the collider.
    void SendMessages();

private:
    /// Everything is as the first collider sees it.
    struct Event {
        Collider::Activation first;
        Collider::Activation second;
        const MessageIdentifier* message;
        Vector3f relativeVelocity;
        size_t firstPoint;
        size_t pointCount;
    };

    std::vector<Event> m_Events;
    std::vector<ContactPoint> m_Points;
};

}  // namespace vexil

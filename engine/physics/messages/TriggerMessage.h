#pragma once

#include <vector>

#include "engine/physics/colliders/Collider.h"
#include "physics/scene/UserCallbacks.h"

namespace vexil {

/// Turns the trigger events of a step into "OnTriggerEnter", "OnTriggerStay" and "OnTriggerExit".
///
/// Events are only noted while results are fetched, and sent afterwards, because their receivers activate and
/// deactivate objects. An event is dropped if either collider was deactivated before its turn: a shot that was used
/// up by one enemy does not hit a second, even if it has been fired again.
class TriggerMessage final : public ph::PhUserTriggerReport {
public:
    void reportTrigger(ph::PhShape& trigger, ph::PhShape& other, ph::PhTriggerStatus status) override;

    /// Tells both sides of each event: the collider's game object and, if that is another, its body's.
    void SendMessages();

private:
    struct Event {
        Collider::Activation trigger;
        Collider::Activation other;
        const MessageIdentifier* message;
    };

    std::vector<Event> m_Events;
};

}  // namespace vexil

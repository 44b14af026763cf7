#pragma once

#include <vector>

#include "engine/physics/Joint.h"
#include "physics/scene/UserCallbacks.h"

namespace vexil {

/// Turns the joints that broke in a step into "OnJointBreak", and destroys their components. Like the other events,
/// breaks are only noted while results are fetched.
class BrokenJointMessage final : public ph::PhUserNotify {
public:
    bool jointBroken(float breakingImpulse, ph::PhJoint& joint) override;
    void actorsWoken(std::span<ph::PhActor* const>) override {}
    void actorsSleeping(std::span<ph::PhActor* const>) override {}

    /// Immediate destruction must be disabled: it is allowed only for the joints themselves.
    void SendMessages(float stepSeconds);

private:
    struct Event {
        PPtr<Joint> joint;
        float impulse;
    };

    std::vector<Event> m_Events;
};

}  // namespace vexil

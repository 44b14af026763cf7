#pragma once

#include <vector>

#include "engine/physics/colliders/Collider.h"
#include "physics/controller/PhControllerDesc.h"

namespace vexil {

/// Collects what the characters run into, and sends "OnControllerColliderHit" once all have moved.
class ControllerHitReport final : public ph::PhUserControllerHitReport {
public:
    void onShapeHit(const ph::ControllerShapeHit& hit) override;
    void onControllerHit(const ph::ControllersHit&) override {}
    /// A character does not run into the colliders below it in the hierarchy, nor into a character above it.
    bool isObstacle(const ph::PhController& controller, const ph::PhShape& shape) const override;

    void SendMessages();

private:
    struct Event {
        Collider::Activation character;
        Collider::Activation collider;
        Vector3f point;
        Vector3f normal;
        Vector3f direction;
        float length;
    };

    std::vector<Event> m_Events;
};

}  // namespace vexil

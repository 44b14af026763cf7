#pragma once

#include <array>

#include "physics/foundation/Observable.h"
#include "physics/scene/actors/Body.h"
#include "physics/scene/effectors/Effector.h"
#include "physics/scene/effectors/SpringAndDamperSettings.h"

namespace ph {

/// A point on an actor, or in the world. When the actor is released, the point stays where it is.
class EffectorEnd final : private Observer {
public:
    EffectorEnd() = default;
    EffectorEnd(const EffectorEnd&) = delete;
    ~EffectorEnd() override { attach(nullptr, {}); }

    /// On a static actor the point is as good as in the world.
    void attach(RbActor* newActor, const PhVec3& worldPoint);

    RbActor* getActor() const { return actor; }
    Body* getBody() const { return actor ? actor->getBody() : nullptr; }
    PhVec3 getWorldPoint(PoseView view) const;

private:
    void onEvent(ObserverEvent event, Observable& source) override;

    RbActor* actor = nullptr;
    PhVec3 point;  ///< In the frame of the body's actor, or in the world without a body.
};

/// A massless spring and a damper between two points. It wakes no actor.
class SpringAndDamperEffector final : public Effector, public PhAllocateable<PhMemoryTag{47}> {
public:
    explicit SpringAndDamperEffector(Scene& owningScene) : Effector(owningScene) {}

    void updateEffector(float dt) override;

    std::array<EffectorEnd, 2> ends;
    PhLinearSpring spring;
    PhLinearDamper damper;
};

}  // namespace ph

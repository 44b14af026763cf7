/*
 * Declares the public face of a spring and damper between two actors. The spring, the damper and
 * both ends live in `core`, so the getters and setters pass straight through to it. A new object
 * still has to go through `loadFromDesc`, and is to be dropped if that returns false.
 */
#pragma once

#include <memory>

#include "physics/api/effectors/PhEffector.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/scene/effectors/SpringAndDamperEffector.h"

namespace ph {

class ApiScene;

/// Locks the calls on an effector, and owns its core side.
class ApiSpringAndDamperEffector final : public PhSpringAndDamperEffector,
                                         public PhAllocateable<memoryTag::kApiEffector> {
public:
    // Creates the core side in the owner's core scene. `attach` later compares the actors' scene
    // with that one.
    explicit ApiSpringAndDamperEffector(ApiScene& owner);

    /// False, after a report, if an actor is not simulated in the scene.
    bool loadFromDesc(const PhSpringAndDamperEffectorDesc& desc);

    PhEffectorType getType() const override { return PhEffectorType::kSpringAndDamper; }
    PhScene& getScene() const override;
    void setName(const char* newName) override;
    const char* getName() const override { return name; }

    void saveToDesc(PhSpringAndDamperEffectorDesc& desc) const override;
    void setBodies(PhActor* body1, const PhVec3& pos1, PhActor* body2, const PhVec3& pos2) override;
    void setLinearSpring(const PhLinearSpring& spring) override;
    PhLinearSpring getLinearSpring() const override { return core->spring; }
    void setLinearDamper(const PhLinearDamper& damper) override;
    PhLinearDamper getLinearDamper() const override { return core->damper; }

private:
    // Expects the write lock to be held. False means that neither end has changed.
    bool attach(PhActor* body1, const PhVec3& pos1, PhActor* body2, const PhVec3& pos2);

    ApiScene& scene;
    std::unique_ptr<SpringAndDamperEffector> core;
    const char* name = nullptr;
};

}  // namespace ph

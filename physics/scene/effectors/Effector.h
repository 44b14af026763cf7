#pragma once

#include "physics/foundation/Allocator.h"
#include "physics/scene/graph/IndexedList.h"

namespace ph {

class Scene;

/// Acts on bodies at the start of every substep, without the solver. It is in its scene for as long as it lives, and
/// must go before it.
class Effector {
public:
    Effector(const Effector&) = delete;

    Scene& getScene() const { return scene; }

    virtual void updateEffector(float dt) = 0;

protected:
    explicit Effector(Scene& owningScene);
    ~Effector();

private:
    friend class EffectorList;

    Scene& scene;
    ListSlot slot;
};

/// The effectors of a scene.
class EffectorList : public IndexedList<Effector, &Effector::slot> {
public:
    void update(float dt) const {
        for (Effector* effector : all()) effector->updateEffector(dt);
    }
};

}  // namespace ph

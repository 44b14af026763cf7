#pragma once

#include "physics/api/impl/ObjectList.h"

namespace ph {

class ApiScene;
class ApiSpringAndDamperEffector;
class PhEffector;
class PhSpringAndDamperEffector;
struct PhSpringAndDamperEffectorDesc;

/// The effectors of a public scene. Its caller holds the write lock.
class SceneEffectors {
public:
    explicit SceneEffectors(ApiScene& owner);
    ~SceneEffectors();

    PhSpringAndDamperEffector* create(const PhSpringAndDamperEffectorDesc& desc);
    void release(PhEffector& effector);

    uint32_t size() const { return effectors.size(); }
    void resetIterator() { remaining = size(); }
    PhEffector* next() { return remaining != 0 ? effectors.allPublic()[--remaining] : nullptr; }

private:
    ApiScene& scene;
    ObjectList<ApiSpringAndDamperEffector, PhEffector> effectors;
    uint32_t remaining = 0;  ///< For the iterator.
};

}  // namespace ph

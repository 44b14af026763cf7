/*
 * Creates and releases a scene's effectors, and restarts the iterator whenever the list changes.
 */
#include "physics/api/impl/effectors/SceneEffectors.h"

#include "physics/api/impl/effectors/ApiSpringAndDamperEffector.h"
#include "physics/foundation/Report.h"

namespace ph {

SceneEffectors::SceneEffectors(ApiScene& owner) : scene(owner) {}

SceneEffectors::~SceneEffectors() = default;

PhSpringAndDamperEffector* SceneEffectors::create(const PhSpringAndDamperEffectorDesc& desc) {
    auto effector = std::make_unique<ApiSpringAndDamperEffector>(scene);
    // A refused effector was never added, and is destroyed here.
    if (!effector->loadFromDesc(desc)) return nullptr;
    PhSpringAndDamperEffector& added = effectors.add(std::move(effector));
    resetIterator();
    return &added;
}

void SceneEffectors::release(PhEffector& effector) {
    ApiSpringAndDamperEffector* found = effectors.find(&effector);
    if (!found) {
        return PhFoundationReport(PhErrorCode::kInvalidOperation,
                                  "Scene::removeEffector: effector is not in the scene.");
    }
    effectors.remove(*found);
    // The iterator counts down from the size. With three effectors and a count of 3, removing one
    // would otherwise make `next` read index 2 of a list of two.
    resetIterator();
}

}  // namespace ph

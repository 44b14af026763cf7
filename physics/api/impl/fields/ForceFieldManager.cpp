/*
 * Owns a scene's force fields, kernels and shape groups, and drives the fields through each step.
 * Releases first look the object up and report one that is not found. Around a step, volumes are
 * refreshed before it and bounds after it, and then the fields execute on each core scene.
 */
#include "physics/api/impl/fields/ForceFieldManager.h"

#include "physics/api/impl/fields/ApiForceField.h"
#include "physics/api/impl/fields/ApiForceFieldLinearKernel.h"
#include "physics/foundation/Report.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/Scene.h"

namespace ph {
namespace {

void reportUnknown(Operation operation) {
    reportRefusal("ApiScene", operation, "not an object of this scene, or already released!");
}

}  // namespace

ForceFieldManager::ForceFieldManager(ApiScene& owner) : scene(owner) {}

// Defined here because the header only declares the element types, which must be complete for the
// lists to destroy them.
ForceFieldManager::~ForceFieldManager() = default;

PhForceField& ForceFieldManager::createField(const PhForceFieldDesc& desc) {
    return fields.add(std::make_unique<ApiForceField>(scene, *this, desc));
}

PhForceFieldLinearKernel& ForceFieldManager::createKernel(const PhForceFieldLinearKernelDesc& desc) {
    return kernels.add(std::make_unique<ApiForceFieldLinearKernel>(scene, desc));
}

PhForceFieldShapeGroup& ForceFieldManager::createGroup(const PhForceFieldShapeGroupDesc& desc) {
    // No owner is passed, so such a group belongs to no field.
    return groups.add(std::make_unique<ApiForceFieldShapeGroup>(scene, desc));
}

void ForceFieldManager::releaseField(const PhForceField& field) {
    ApiForceField* found = fields.find(&field);
    if (!found) return reportUnknown("releaseForceField");
    fields.remove(*found);
}

void ForceFieldManager::releaseKernel(const PhForceFieldLinearKernel& kernel) {
    ApiForceFieldLinearKernel* found = kernels.find(&kernel);
    if (!found) return reportUnknown("releaseForceFieldLinearKernel");
    // Refuses while the copy table still has an entry for this kernel; the fields using it have to
    // let go first.
    if (kernelCopies.contains(kernel)) {
        return reportRefusal("ApiScene", "releaseForceFieldLinearKernel", "kernel is still used by a force field!");
    }
    kernels.remove(*found);
}

void ForceFieldManager::releaseGroup(const PhForceFieldShapeGroup& group) {
    ApiForceFieldShapeGroup* found = groups.find(&group);
    if (!found) return reportUnknown("releaseForceFieldShapeGroup");
    // Every field drops the group before it is destroyed, so none keeps a pointer to it.
    for (const auto& field : fields.all()) field->removeShapeGroup(group);
    groups.remove(*found);
}

void ForceFieldManager::onActorReleased(const PhActor& actor) {
    // Several fields may be attached to the same actor, so the loop goes on after a match and
    // warns once for each.
    for (const auto& field : fields.all()) {
        if (field->getActor() != &actor) continue;
        field->setActor(nullptr);
        PhFoundationReport(PhErrorCode::kWarning,
                           "ApiScene::releaseActor: releasing actor still linked to a force field");
    }
}

void ForceFieldManager::refreshVolumes() {
    for (const auto& field : fields.all()) field->refreshVolumes();
}

void ForceFieldManager::refreshBounds() {
    for (const auto& field : fields.all()) field->refreshBounds(PoseView::kStep);
}

void ForceFieldManager::execute(const Scene& coreScene) {
    // Without a substep, the bodies have not used up the forces that they were given last time.
    if (!coreScene.hasAdvanced()) return;
    for (const auto& field : fields.all()) field->execute(coreScene);
}

void ForceFieldManager::executeAnew(Scene& coreScene) {
    // The bodies and the actors carrying fields may have moved in the last substep, so bounds come
    // first. Old field forces are dropped before executing, since dropping them afterwards would
    // take the new ones too.
    refreshBounds();
    coreScene.dropFieldForces();
    execute(coreScene);
}

void ForceFieldManager::visualize(DebugGeometryBuffer& buffer) {
    if (!sdkParameters.isOn(PhParameter::kVisualizeForceFields)) return;
    for (const auto& field : fields.all()) field->visualize(buffer);
}

}  // namespace ph

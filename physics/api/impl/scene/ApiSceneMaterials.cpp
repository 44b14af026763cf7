// A scene's materials.

#include "physics/api/impl/compartments/SceneManager.h"
#include "physics/api/impl/scene/ApiMaterial.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

// Makes and releases materials in pairs, a core material and the `ApiMaterial` in `materials` that
// wraps it. Both changes happen under the write lock and are passed on to the scene manager by
// index. Look-ups by index go through the core material back to its public object.
ApiMaterial& ApiScene::wrapMaterial(Material& material) {
    return materials.add(std::make_unique<ApiMaterial>(material, *this));
}

PhMaterial* ApiScene::createMaterial(const PhMaterialDesc& desc) {
    const WriteLockGuard guard(writeMutex, "createMaterial");
    if (!guard) return nullptr;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("Scene", "createMaterial", "The material is not valid!", fault);
        return nullptr;
    }
    Material* material = core->getMaterials().createMaterial(desc);
    // Without a core material, nothing is wrapped or announced.
    if (!material) return nullptr;
    getSceneManager().onCreateMaterial(material->getMaterialIndex());
    return &wrapMaterial(*material);
}

void ApiScene::releaseMaterial(PhMaterial& material) {
    const WriteLockGuard guard(writeMutex, "releaseMaterial");
    if (!guard) return;
    // The address is looked up before anything is read through it, since a material released
    // earlier is no longer in the list.
    ApiMaterial* found = materials.find(&material);
    if (!found)
        return PhFoundationReport(PhErrorCode::kInvalidOperation, "Scene::releaseMaterial: double deletion detected!");
    // Read while the object still exists; the scene manager needs it after the removal.
    const uint16_t index = material.getMaterialIndex();
    // Material 0 is kept, and the request is dropped without a report.
    if (index == 0) return;
    core->getMaterials().releaseMaterial(found->getCoreMaterial());
    materials.remove(*found);
    getSceneManager().copyMaterial(index);
}

uint32_t ApiScene::getNbMaterials() const {
    return materials.size();
}

uint32_t ApiScene::getMaterialArray(std::span<PhMaterial*> buffer, uint32_t& iterator) const {
    return core->getMaterials().getMaterialArray(buffer, iterator);
}

uint16_t ApiScene::getHighestMaterialIndex() const {
    return core->getMaterials().getHighestMaterialIndex();
}

PhMaterial* ApiScene::getMaterialFromIndex(uint16_t index) const {
    const Material* material = core->getMaterials().getMaterialFromIndex(index);
    return material ? material->getPublicMaterial() : nullptr;
}

}  // namespace ph

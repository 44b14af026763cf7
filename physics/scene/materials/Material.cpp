/*
 * Keeps a scene's materials in a table whose indices stay valid while others come and go. Released
 * slots are left empty and their indices are handed out again before the table grows. Lookups fall
 * back to the default material at index 0, and releases and overwritten entries raise the change
 * count.
 */
#include "physics/scene/materials/Material.h"

namespace ph {

void Material::loadFromDesc(const PhMaterialDesc& desc) {
    ownSpring = desc.spring != nullptr ? std::optional(*desc.spring) : std::nullopt;
    PhMaterialDesc::operator=(desc);
    // The assignment above copied the caller's pointer, so it has to be turned to the material's
    // own copy afterwards.
    spring = ownSpring ? &*ownSpring : nullptr;
}

PhMaterialDesc Material::saveToDesc() const {
    PhMaterialDesc desc = *this;
    // The pointer leads into this material and would dangle once that is gone.
    desc.spring = nullptr;
    return desc;
}

MaterialTable::MaterialTable(const PhMaterialDesc& defaultMaterial) {
    // The first material of an empty table gets index 0, which makes it the default.
    createMaterial(defaultMaterial);
}

Material* MaterialTable::createMaterial(const PhMaterialDesc& desc) {
    constexpr size_t kMaxMaterials = 0xFFFF;
    if (freeIndices.empty()) {
        if (materials.size() == kMaxMaterials) return nullptr;
        freeIndices.push_back(static_cast<uint16_t>(materials.size()));
        materials.emplace_back();
    }
    // After releases of 3 and then 5, the next material gets 5 and the one after it 3.
    const uint16_t index = freeIndices.back();
    freeIndices.pop_back();
    materials[index] = std::make_unique<Material>(index, desc);
    return materials[index].get();
}

void MaterialTable::releaseMaterial(Material& material) {
    // Read first, because the reset below destroys the material.
    const uint16_t index = material.getMaterialIndex();
    if (index == 0) return;
    freeIndices.push_back(index);
    materials[index].reset();
    noteChange();
}

void MaterialTable::copyFrom(const MaterialTable& source, uint16_t index) {
    if (index >= materials.size()) materials.resize(index + 1);
    if (materials[index] != nullptr) noteChange();
    const Material* original = source.materials[index].get();
    // The index must lie within the source table. The copy has neither a spring nor a public
    // material.
    materials[index] = original != nullptr ? std::make_unique<Material>(index, original->saveToDesc()) : nullptr;
}

Material* MaterialTable::getMaterialFromIndex(uint16_t index) const {
    return materials[index < materials.size() ? index : 0].get();
}

const Material& MaterialTable::resolve(uint16_t index) const {
    const Material* material = getMaterialFromIndex(index);
    return material != nullptr ? *material : *materials.front();
}

uint32_t MaterialTable::getMaterialArray(std::span<PhMaterial*> buffer, uint32_t& iterator) const {
    uint32_t written = 0;
    // Empty slots move the iterator but fill nothing, so it can advance by more than the returned
    // count.
    for (; iterator < materials.size() && written < buffer.size(); ++iterator) {
        if (materials[iterator] != nullptr) buffer[written++] = materials[iterator]->getPublicMaterial();
    }
    return written;
}

}  // namespace ph

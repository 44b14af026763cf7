#pragma once

#include <memory>
#include <optional>
#include <span>

#include "physics/scene/MemoryTags.h"
#include "physics/scene/PublicTypes.h"
#include "physics/scene/materials/MaterialDesc.h"

namespace ph {

/// One entry of a scene's material table. After a change of the inherited fields, call `MaterialTable::noteChange` and
/// `PairFilter::refreshPairs`, since each pair of shapes has a copy of those that it needs.
class Material : public PhMaterialDesc, public PhAllocateable<memoryTag::kMaterial> {
public:
    Material(uint16_t index, const PhMaterialDesc& desc) : materialIndex(index) { loadFromDesc(desc); }
    Material(const Material&) = delete;
    Material& operator=(const Material&) = delete;

    uint16_t getMaterialIndex() const { return materialIndex; }

    void loadFromDesc(const PhMaterialDesc& desc);

    /// The saved description has no spring.
    PhMaterialDesc saveToDesc() const;

    PhMaterial* getPublicMaterial() const { return publicMaterial; }
    void setPublicMaterial(PhMaterial* material) { publicMaterial = material; }

private:
    uint16_t materialIndex;
    std::optional<PhSpringDesc> ownSpring;
    PhMaterial* publicMaterial = nullptr;
};

/// A scene's materials by index. Index 0 is the default material and is never released.
class MaterialTable {
public:
    explicit MaterialTable(const PhMaterialDesc& defaultMaterial);

    /// Takes the most recently released index, else a new one. Null when all 65,535 are in use.
    Material* createMaterial(const PhMaterialDesc& desc);
    void releaseMaterial(Material& material);

    /// For a table that follows another instead of handing out indices: takes over one entry, or that it is free.
    void copyFrom(const MaterialTable& source, uint16_t index);

    /// The default material for an index beyond the table; null for a released one.
    Material* getMaterialFromIndex(uint16_t index) const;

    /// The material that a shape with this index is made of: the default one unless the index is in use.
    const Material& resolve(uint16_t index) const;

    /// Copies public materials from table position `iterator` on, advances it and returns how many were copied.
    uint32_t getMaterialArray(std::span<PhMaterial*> buffer, uint32_t& iterator) const;

    uint16_t getHighestMaterialIndex() const { return static_cast<uint16_t>(materials.size() - 1); }

    /// Goes up whenever a material that was there gets other values, or is released.
    uint32_t getChangeCount() const { return changeCount; }
    void noteChange() { ++changeCount; }

private:
    PhArray<std::unique_ptr<Material>> materials;  ///< Null where released.
    PhArray<uint16_t> freeIndices;
    uint32_t changeCount = 0;
};

}  // namespace ph

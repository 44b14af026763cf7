/*
 * Declares the public object for one material. It stores no values itself, only a reference to the
 * core material that has them and one to the scene that supplies the write lock and receives the
 * changes. Both references are bound for life, so the object must not be used after either target
 * is gone.
 */
#pragma once

#include "physics/api/PhMaterial.h"
#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/api/impl/WriteLockGuard.h"
#include "physics/scene/materials/Material.h"

namespace ph {

class ApiScene;

/// The public face of a material, which the core scene owns.
class ApiMaterial final : public PhMaterial, public PhAllocateable<memoryTag::kApiMaterial> {
public:
    ApiMaterial(Material& core, ApiScene& scene);

    Material& getCoreMaterial() const { return core; }

    PhScene& getScene() const override;
    uint16_t getMaterialIndex() const override;
    void loadFromDesc(const PhMaterialDesc& desc) override;
    void saveToDesc(PhMaterialDesc& desc) const override;
    void setDynamicFriction(float coefficient) override;
    float getDynamicFriction() const override;
    void setStaticFriction(float coefficient) override;
    float getStaticFriction() const override;
    void setRestitution(float restitution) override;
    float getRestitution() const override;
    void setDynamicFrictionV(float coefficient) override;
    float getDynamicFrictionV() const override;
    void setStaticFrictionV(float coefficient) override;
    float getStaticFrictionV() const override;
    void setDirOfAnisotropy(const PhVec3& direction) override;
    PhVec3 getDirOfAnisotropy() const override;
    void setFlags(PhMaterialFlags flags) override;
    PhMaterialFlags getFlags() const override;
    void setFrictionCombineMode(PhCombineMode mode) override;
    PhCombineMode getFrictionCombineMode() const override;
    void setRestitutionCombineMode(PhCombineMode mode) override;
    PhCombineMode getRestitutionCombineMode() const override;

private:
    // Defined in ApiMaterial.cpp, so it can be instantiated only there; an inline setter in this
    // header could not use it.
    template <class Value>
    void set(Operation operation, Value& field, const Value& value);
    // Can be const because it changes the scene's records through a reference and leaves this
    // object alone.
    void publishChange() const;

    Material& core;
    ApiScene& scene;
};

}  // namespace ph

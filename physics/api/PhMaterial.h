/*
 * Abstract interface through which users read and change one material of a scene, either property
 * by property or all at once through a descriptor. It holds no property values itself, only the
 * user's pointer; the implementing class supplies the rest.
 */
#pragma once

#include "physics/scene/materials/MaterialDesc.h"

namespace ph {

class PhScene;

/// The surface of shapes, which name it by its index in their scene. See `PhMaterialDesc` for the properties.
/// Only `loadFromDesc` checks its values.
class PhMaterial {
public:
    virtual PhScene& getScene() const = 0;
    // The number that `PhScene::getMaterialFromIndex` takes; 0 is the scene's default material.
    virtual uint16_t getMaterialIndex() const = 0;

    virtual void loadFromDesc(const PhMaterialDesc& desc) = 0;
    virtual void saveToDesc(PhMaterialDesc& desc) const = 0;

    virtual void setDynamicFriction(float coefficient) = 0;
    virtual float getDynamicFriction() const = 0;
    virtual void setStaticFriction(float coefficient) = 0;
    virtual float getStaticFriction() const = 0;
    virtual void setRestitution(float restitution) = 0;
    virtual float getRestitution() const = 0;
    virtual void setDynamicFrictionV(float coefficient) = 0;
    virtual float getDynamicFrictionV() const = 0;
    virtual void setStaticFrictionV(float coefficient) = 0;
    virtual float getStaticFrictionV() const = 0;
    virtual void setDirOfAnisotropy(const PhVec3& direction) = 0;
    virtual PhVec3 getDirOfAnisotropy() const = 0;
    virtual void setFlags(PhMaterialFlags flags) = 0;
    virtual PhMaterialFlags getFlags() const = 0;
    virtual void setFrictionCombineMode(PhCombineMode mode) = 0;
    virtual PhCombineMode getFrictionCombineMode() const = 0;
    virtual void setRestitutionCombineMode(PhCombineMode mode) = 0;
    virtual PhCombineMode getRestitutionCombineMode() const = 0;

    // Starts as null, and no method of this interface takes or returns it.
    void* userData = nullptr;

protected:
    // Protected and not virtual, so `delete` on a `PhMaterial*` does not compile; a material goes
    // back through `PhScene::releaseMaterial`.
    ~PhMaterial() = default;
};

}  // namespace ph

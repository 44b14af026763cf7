/*
 * Forwards the public calls on a material to the core material that holds its values. The getters
 * read the core fields directly and take no lock. The setters go through `set`, which writes one
 * field under the scene's write lock and then calls `publishChange`; `loadFromDesc` takes the same
 * path for a whole descriptor. A new setter has to follow it too, or the scene would neither note
 * the change nor copy the material.
 */
#include "physics/api/impl/scene/ApiMaterial.h"

#include "physics/api/impl/compartments/SceneManager.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

ApiMaterial::ApiMaterial(Material& core, ApiScene& scene) : core(core), scene(scene) {
    // Links the core material back to this object; the `core` reference gives the other direction.
    core.setPublicMaterial(this);
}

PhScene& ApiMaterial::getScene() const {
    return scene;
}

uint16_t ApiMaterial::getMaterialIndex() const {
    return core.getMaterialIndex();
}

void ApiMaterial::loadFromDesc(const PhMaterialDesc& desc) {
    const WriteLockGuard guard(scene.getWriteMutex(), "loadFromDesc");
    if (!guard) return;
    // The check comes before the core material is touched, so a faulty descriptor is reported and
    // leaves the values as they were.
    if (const char* fault = desc.findFault())
        return reportInvalidDesc("ApiMaterial", "loadFromDesc", "The material is not valid!", fault);
    core.loadFromDesc(desc);
    publishChange();
}

void ApiMaterial::saveToDesc(PhMaterialDesc& desc) const {
    // Replaces the whole of `desc`, so whatever the caller had put into it is lost.
    desc = core.saveToDesc();
}

// `Value` is deduced from both the field and the new value, so the two types must match exactly:
// an int passed for a float field would not compile.
template <class Value>
void ApiMaterial::set(Operation operation, Value& field, const Value& value) {
    // The guard lives until the end of the `if` statement, so the write and its publication happen
    // under one lock. If the lock is refused, neither happens.
    if (const WriteLockGuard guard{scene.getWriteMutex(), operation}) {
        field = value;
        publishChange();
    }
}

// Callers hold the write lock and have already written the core fields; called before the write,
// it would publish the old values.
void ApiMaterial::publishChange() const {
    scene.getCoreScene().getMaterials().noteChange();
    scene.getSceneManager().copyMaterial(getMaterialIndex());
}

void ApiMaterial::setDynamicFriction(float coefficient) {
    set("setDynamicFriction", core.dynamicFriction, coefficient);
}

float ApiMaterial::getDynamicFriction() const {
    return core.dynamicFriction;
}

void ApiMaterial::setStaticFriction(float coefficient) {
    set("setStaticFriction", core.staticFriction, coefficient);
}

float ApiMaterial::getStaticFriction() const {
    return core.staticFriction;
}

void ApiMaterial::setRestitution(float restitution) {
    set("setRestitution", core.restitution, restitution);
}

float ApiMaterial::getRestitution() const {
    return core.restitution;
}

void ApiMaterial::setDynamicFrictionV(float coefficient) {
    set("setDynamicFrictionV", core.dynamicFrictionV, coefficient);
}

float ApiMaterial::getDynamicFrictionV() const {
    return core.dynamicFrictionV;
}

void ApiMaterial::setStaticFrictionV(float coefficient) {
    set("setStaticFrictionV", core.staticFrictionV, coefficient);
}

float ApiMaterial::getStaticFrictionV() const {
    return core.staticFrictionV;
}

void ApiMaterial::setDirOfAnisotropy(const PhVec3& direction) {
    set("setDirOfAnisotropy", core.dirOfAnisotropy, direction);
}

PhVec3 ApiMaterial::getDirOfAnisotropy() const {
    return core.dirOfAnisotropy;
}

void ApiMaterial::setFlags(PhMaterialFlags flags) {
    set("setFlags", core.flags, flags);
}

PhMaterialFlags ApiMaterial::getFlags() const {
    return core.flags;
}

void ApiMaterial::setFrictionCombineMode(PhCombineMode mode) {
    set("setFrictionCombineMode", core.frictionCombineMode, mode);
}

PhCombineMode ApiMaterial::getFrictionCombineMode() const {
    return core.frictionCombineMode;
}

void ApiMaterial::setRestitutionCombineMode(PhCombineMode mode) {
    set("setRestitutionCombineMode", core.restitutionCombineMode, mode);
}

PhCombineMode ApiMaterial::getRestitutionCombineMode() const {
    return core.restitutionCombineMode;
}

}  // namespace ph

/*
 * Creates, copies and edits materials, and sets the device up to draw with them. GetProperties
 * builds the run-time sheet on demand and links the material to its shader; SetShader and loading
 * drop both, so the next use rebuilds them from the saved values. The setters go through
 * ChangeProperties, which also forgets the material shared with copies, and then update the saved
 * value if there is one. The engine's own hidden materials are held in two globals that
 * CleanupClass empties.
 */
#include "engine/graphics/material/Material.h"

#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/material/MaterialPropertyBlock.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/object/DefineTransfer.h"

namespace vexil {
namespace {

PPtr<Material> gInternalDefault;
std::map<std::string, PPtr<Material>, std::less<>> gBuiltinShaderMaterials;

// Gives null for a missing name instead of adding it, which is how the setters avoid saving
// undeclared names.
template <class T>
T* FindSaved(std::map<FastPropertyName, T>& values, FastPropertyName name) {
    const auto entry = values.find(name);
    return entry == values.end() ? nullptr : &entry->second;
}

}  // namespace

// The custom render queue, the owner and the run-time sheet are not transferred here.
template <class Pass>
void Material::Transfer(Pass& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(3);
    transfer.Transfer(m_Shader, "m_Shader");
    transfer.Transfer(m_SavedProperties, "m_SavedProperties");
}
VEXIL_DEFINE_TRANSFER(Material)

void Material::CleanupClass() {
    gInternalDefault = nullptr;
    gBuiltinShaderMaterials.clear();
}

// The saved values must be emptied first, because SetShader only adds those that are missing and
// would keep the old ones.
void Material::Reset() {
    m_SavedProperties = {};
    SetShader(m_Shader.Dereference());
}

Material& Material::CreateMaterial(Shader& shader, uint32_t hideFlags) {
    Material& material = CreateObject<Material>();
    material.SetHideFlags(hideFlags);
    material.SetName(shader.GetName());
    material.SetShader(&shader);
    return material;
}

Material& Material::GetInternalDefault() {
    // Tests for the object itself, not just for a first call, so the material is made again if it
    // is no longer loaded.
    if (!gInternalDefault.GetIfLoaded())
        gInternalDefault = &CreateMaterial(Shader::GetDefault(), kHideFlagsEngineOwned);
    return *gInternalDefault.GetIfLoaded();
}

Material& Material::GetForCopiesOf(const Object& owner) {
    if (m_Owner != owner.GetInstanceID()) return *this;
    if (!m_ForCopies.GetIfLoaded()) {
        // The null owner gives the copy owner 0, which makes it a shared material rather than
        // another private one.
        m_ForCopies = &GetInstantiatedMaterial(this, nullptr);
        // Replaces the name ending in " (Instance)", so that the suffix does not pile up when
        // copies are instantiated in turn.
        m_ForCopies.GetIfLoaded()->SetName(GetName());
    }
    return *m_ForCopies.GetIfLoaded();
}

Material& Material::GetInstantiatedMaterial(Material* material, const Object* owner) {
    if (!material) material = &OrDefault(GetBuiltinMaterial("Default-Diffuse.mat"));

    // Without an owner the ID is 0, so a material that is already shared is returned as it is.
    const InstanceID ownerID = owner ? owner->GetInstanceID() : 0;
    if (material->m_Owner == ownerID) return *material;

    Material& copy = CreateObject<Material>();
    copy.SetName(material->GetName() + " (Instance)");
    copy.m_Shader = material->m_Shader;
    copy.m_SavedProperties = material->m_SavedProperties;
    copy.m_CustomRenderQueue = material->m_CustomRenderQueue;
    copy.m_Owner = ownerID;
    // Copying the run-time sheet keeps values under names that were never saved. The copy then
    // needs its own link to the shader, so that its sheet is released with the others. If there is
    // no sheet, the copy builds one on first use.
    if (material->m_Properties) {
        copy.m_Properties = std::make_unique<ShaderLang::PropertySheet>(*material->m_Properties);
        copy.AttachToShader(*material->m_AttachedShader);
    }
    return copy;
}

Shader& Material::GetShader() {
    // While a sheet exists, the answer is the shader it was built from, which may be the default
    // one.
    if (m_AttachedShader) return *m_AttachedShader;
    Shader* shader = m_Shader.Dereference();
    return shader ? *shader : Shader::GetDefault();
}

void Material::SetShader(Shader* shader) {
    m_ForCopies = nullptr;
    // Must come before any use of the new shader, since GetShader prefers the attached one. A null
    // shader leaves the saved values as they are.
    ReleaseProperties();
    m_Shader = shader;
    if (shader) m_SavedProperties.AddShaderDefaults(shader->GetParsedShader().GetDefaultProperties());
}

ShaderLang::PropertySheet& Material::GetProperties() {
    if (!m_Properties) BuildProperties();
    return *m_Properties;
}

ShaderLang::PropertySheet& Material::ChangeProperties() {
    // Only the reference is dropped. Copies that already use that material keep the earlier
    // values, and the next call of GetForCopiesOf makes a new one.
    m_ForCopies = nullptr;
    return GetProperties();
}

void Material::BuildProperties() {
    Shader& shader = GetShader();
    auto sheet = std::make_unique<ShaderLang::PropertySheet>(shader.GetParsedShader().GetDefaultProperties());
    // Writes only to names that the defaults have put in the sheet, so saved values left from
    // another shader stay out of it.
    m_SavedProperties.AssignDefinedPropertiesTo(*sheet);
    m_Properties = std::move(sheet);
    AttachToShader(shader);
}

void Material::AttachToShader(Shader& shader) {
    m_AttachedShader = &shader;
    shader.AddMaterialUser(m_ShaderUserLink);
}

// Ends the life of the sheet, so references from GetProperties must not be kept across this call.
void Material::ReleaseProperties() {
    m_Properties.reset();
    m_AttachedShader = nullptr;
    m_ShaderUserLink.RemoveFromList();
}

int Material::GetRenderQueue() {
    // Tests whether a queue is set, not its value, so a custom queue of 0 counts too.
    return m_CustomRenderQueue ? *m_CustomRenderQueue : GetShader().GetParsedShader().GetRenderQueue();
}

int Material::GetPassCount() {
    return GetShader().GetParsedShader().GetSubShaders().front().GetPassCount();
}

const ChannelAssigns* Material::SetPassWithShader(int pass, Shader& shader, int subShaderIndex,
                                                  const MaterialPropertyBlock* block) {
    if (!block) return shader.ApplyPass(subShaderIndex, pass, &GetProperties());
    // The block is laid over a copy, which costs a sheet per call but leaves the material's own
    // values untouched. The values come from the material's own shader even when `shader` is a
    // different one.
    ShaderLang::PropertySheet sheet = GetProperties();
    block->ApplyTo(sheet);
    return shader.ApplyPass(subShaderIndex, pass, &sheet);
}

ColorRGBAf Material::GetColor(FastPropertyName name) {
    const Vector4f* value = GetProperties().GetVector(name);
    return value ? ShaderLang::ToColor(*value) : ColorRGBAf();
}

void Material::SetColor(FastPropertyName name, const ColorRGBAf& color) {
    ChangeProperties().SetVector(name, ShaderLang::ToVector(color));
    if (ColorRGBAf* saved = FindSaved(m_SavedProperties.m_Colors, name)) *saved = color;
}

void Material::SetColorComponent(FastPropertyName name, int index, float value) {
    ChangeProperties().SetVectorComponent(name, index, value);
    // Reads the whole colour back from the sheet, so the component must be written there first.
    if (ColorRGBAf* saved = FindSaved(m_SavedProperties.m_Colors, name)) *saved = GetColor(name);
}

void Material::SetFloat(FastPropertyName name, float value) {
    ChangeProperties().SetFloat(name, value);
    if (float* saved = FindSaved(m_SavedProperties.m_Floats, name)) *saved = value;
}

// Does not build the run-time sheet. A texture set under a name that is not saved is therefore not
// found here.
Texture* Material::GetTexture(FastPropertyName name) const {
    const auto saved = m_SavedProperties.m_TexEnvs.find(name);
    return saved == m_SavedProperties.m_TexEnvs.end() ? nullptr : saved->second.m_Texture.Dereference();
}

void Material::SetTexture(FastPropertyName name, Texture* texture) {
    ChangeProperties().SetTexture(name, texture);
    if (VexilTexEnv* saved = FindSaved(m_SavedProperties.m_TexEnvs, name)) saved->m_Texture = texture;
}

void Material::SetTexturePlacementComponent(FastPropertyName name, ShaderLang::TexturePlacement::Component component,
                                            float value) {
    ChangeProperties().GetOrCreateTexEnv(name).SetComponent(component, value);
    if (VexilTexEnv* saved = FindSaved(m_SavedProperties.m_TexEnvs, name)) saved->m_Placement[component] = value;
}

Material* GetBuiltinMaterial(std::string_view fileName) {
    return GetBuiltinResource<Material>(fileName);
}

Material* GetBuiltinShaderMaterial(std::string_view shaderFileName) {
    auto entry = gBuiltinShaderMaterials.find(shaderFileName);
    if (entry == gBuiltinShaderMaterials.end()) {
        Shader* shader = GetBuiltinResource<Shader>(shaderFileName);
        // A missing shader is entered as null, so it is not looked up again until CleanupClass
        // empties the map.
        const Material* material = shader ? &Material::CreateMaterial(*shader, kHideFlagsEngineOwned) : nullptr;
        entry = gBuiltinShaderMaterials.emplace(shaderFileName, material).first;
    }
    return entry->second.GetIfLoaded();
}

}  // namespace vexil

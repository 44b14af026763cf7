/*
 * Stores property values by name and keeps each texture's companion size vector in step with the
 * texture assigned to its slot.
 */
#include "engine/graphics/shader/properties/PropertySheet.h"

#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/graphics/texture/Texture.h"

namespace vexil::ShaderLang {

Vector4f GetTexelSizeVector(const Texture& texture) {
    const Vector2f texel = texture.GetTexelSize();
    return {texel.x, texel.y, static_cast<float>(texture.GetGLWidth()), static_cast<float>(texture.GetGLHeight())};
}

bool PropertySheet::HasProperty(FastPropertyName name) const {
    // A declared texture slot counts even when it holds no texture.
    return GetFloat(name) || GetVector(name) || GetMatrix(name) || GetTexEnv(name);
}

const TexEnv* PropertySheet::GetTexEnv(FastPropertyName name) const {
    const auto entry = m_Textures.find(name);
    return entry != m_Textures.end() ? &entry->second.slot : nullptr;
}

void PropertySheet::DeclareTexture(FastPropertyName name, const TextureDeclaration& declaration) {
    // emplace would keep an existing entry, so the old one goes first. Its slot is destroyed,
    // which ends the life of pointers to it.
    m_Textures.erase(name);
    m_Textures.emplace(name, TextureEntry{TexEnv(declaration)});
}

TexEnv& PropertySheet::SetTexture(FastPropertyName name, Texture* texture) {
    auto& [slot, texelSizeName] = m_Textures[name];
    slot.AssignTexture(texture, name);
    // Clearing a slot leaves the companion vector at its last value.
    if (!texture) return slot;

    if (!texelSizeName.IsValid()) texelSizeName.Init(std::string(GetPropertyNameString(name)) + "_TexelSize");
    // A built-in companion is written to the shared values, not to this sheet. "_LightTextureB0"
    // is such a case: the texture is a user name, but "_LightTextureB0_TexelSize" is a built-in
    // vector.
    const bool isBuiltin = texelSizeName.Is(FastPropertyName::Kind::kBuiltinVector);
    (isBuiltin ? GetBuiltinParams().vectors[texelSizeName.GetIndex()] : m_Vectors[texelSizeName]) =
        GetTexelSizeVector(*texture);
    return slot;
}

}  // namespace vexil::ShaderLang

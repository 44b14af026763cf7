#pragma once

#include <map>

#include "engine/graphics/shader/properties/PropertyMap.h"
#include "engine/graphics/shader/properties/TexEnv.h"

namespace vexil::ShaderLang {

/// The values of shader properties: a shader's defaults, a material's own, or the global ones. Colours are vectors.
/// The getters give null for a name that the sheet lacks; the setters add it, which ends the life of the getters'
/// pointers.
class PropertySheet {
public:
    /// A texture slot and the name of its companion vector: the texture's name followed by "_TexelSize".
    struct TextureEntry {
        TexEnv slot;
        FastPropertyName texelSizeName{};  ///< Interned when the first texture is assigned.
    };

    bool HasProperty(FastPropertyName name) const;
    const float* GetFloat(FastPropertyName name) const { return m_Floats.Find(name); }
    const Vector4f* GetVector(FastPropertyName name) const { return m_Vectors.Find(name); }
    const Matrix4x4f* GetMatrix(FastPropertyName name) const { return m_Matrices.Find(name); }
    const TexEnv* GetTexEnv(FastPropertyName name) const;

    void SetFloat(FastPropertyName name, float value) { m_Floats[name] = value; }
    void SetVector(FastPropertyName name, Vector4f value) { m_Vectors[name] = value; }
    /// A new vector starts as zero.
    void SetVectorComponent(FastPropertyName name, int index, float value) { m_Vectors[name][index] = value; }
    void SetMatrix(FastPropertyName name, Matrix4x4f value) { m_Matrices[name] = value; }

    void DeclareTexture(FastPropertyName name, const TextureDeclaration& declaration);
    TexEnv& GetOrCreateTexEnv(FastPropertyName name) { return m_Textures[name].slot; }
    /// Also sets the companion vector to (1 / width, 1 / height, width, height) of the device's copy.
    TexEnv& SetTexture(FastPropertyName name, Texture* texture);

    const auto& GetFloats() const { return m_Floats; }
    const auto& GetVectors() const { return m_Vectors; }
    const auto& GetTextures() const { return m_Textures; }

private:
    PropertyMap<float> m_Floats;
    PropertyMap<Vector4f> m_Vectors;
    PropertyMap<Matrix4x4f> m_Matrices;
    std::map<FastPropertyName, TextureEntry> m_Textures;  ///< Textures link to their slots, which therefore never move.
};

/// The value of a texture's companion vector.
Vector4f GetTexelSizeVector(const Texture& texture);

}  // namespace vexil::ShaderLang

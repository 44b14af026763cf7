#pragma once

#include <limits>

#include "base/math/Color.h"
#include "engine/graphics/shader/properties/BuiltinShaderParams.h"
#include "engine/graphics/shader/properties/PropertySheet.h"

namespace vexil::ShaderLang {

constexpr Vector4f ToVector(const ColorRGBAf& color) {
    return {color.r, color.g, color.b, color.a};
}

constexpr ColorRGBAf ToColor(const Vector4f& vector) {
    return {vector.x, vector.y, vector.z, vector.w};
}

/// The values of the built-in properties, in the order of their name tables. Cameras and render settings write them.
struct BuiltinShaderParamValues {
    BuiltinShaderParamValues();

    void SetVector(BuiltinVector name, const Vector4f& value) { vectors[name.index] = value; }
    void SetMatrix(BuiltinMatrix name, const Matrix4x4f& value) { matrices[name.index] = value; }
    TexEnv& GetTexEnv(BuiltinTexture name) { return textures[name.index]; }
    /// Also sets the slot's "_TexelSize" vector.
    void AssignTexture(BuiltinTexture name, Texture* texture);

    std::array<Vector4f, kBuiltinVectorNames.size()> vectors;
    std::array<Matrix4x4f, kBuiltinMatrixNames.size()> matrices;
    std::array<TexEnv, kBuiltinTextureNames.size()> textures;
};

/// What all shaders share.
struct ShaderGlobals {
    BuiltinShaderParamValues builtins;
    PropertySheet properties;  ///< Asked after a material's own sheet.
    /// Sub-shaders of a higher level of detail are passed over, unless their shader has a limit of its own.
    int maximumLOD = std::numeric_limits<int>::max();
    FogMode fogMode = FogMode::kOff;  ///< For passes that leave their fog mode at "Global".
};

/// Created on first use.
ShaderGlobals& GetShaderGlobals();
void CleanupShaderLang();

inline BuiltinShaderParamValues& GetBuiltinParams() {
    return GetShaderGlobals().builtins;
}

// The lookups try the built-in values, then `sheet`, which may be null, then the global sheet. A name found nowhere,
// or a built-in name of another kind, gives zero or the identity.

/// Of a built-in vector, its x.
float GetFloatProperty(const PropertySheet* sheet, FastPropertyName name);
Vector4f GetVectorProperty(const PropertySheet* sheet, FastPropertyName name);
const Matrix4x4f& GetMatrixProperty(const PropertySheet* sheet, FastPropertyName name);

/// The built-in or global slot of that name, or null.
const TexEnv* FindGlobalTexEnv(FastPropertyName name);
/// The slot that describes a property, whether or not it holds a texture; or null.
const TexEnv* FindTexEnv(const PropertySheet* sheet, FastPropertyName name);
/// The slot that a texture stage samples: the first that holds a texture, trying the property's default texture
/// before the global sheet. Failing all, an empty slot, which binds a neutral grey.
const TexEnv& GetTextureProperty(const PropertySheet* sheet, FastPropertyName name,
                                 TextureDimension dimension = TextureDimension::kAny);

}  // namespace vexil::ShaderLang

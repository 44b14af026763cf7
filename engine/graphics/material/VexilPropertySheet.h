#pragma once

#include <map>

#include "base/math/Color.h"
#include "engine/graphics/shader/properties/TexEnv.h"
#include "engine/graphics/texture/Texture.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// The saved value of a texture property.
struct VexilTexEnv {
    static const char* GetTypeString() { return "VexilTexEnv"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    PPtr<Texture> m_Texture;
    ShaderLang::TexturePlacement m_Placement;  ///< Only its scale and offset are stored.
};

/// The property values that a material stores. It may hold names that the material's shader does not declare.
struct VexilPropertySheet {
    static const char* GetTypeString() { return "VexilPropertySheet"; }
    template <class TransferFunction>
    void Transfer(TransferFunction& transfer);

    /// Adds the properties of `defaults` that are missing here.
    void AddShaderDefaults(const ShaderLang::PropertySheet& defaults);
    /// Gives the properties that `sheet` has already their saved values, loading the textures if need be.
    void AssignDefinedPropertiesTo(ShaderLang::PropertySheet& sheet) const;

    std::map<FastPropertyName, VexilTexEnv> m_TexEnvs;
    std::map<FastPropertyName, float> m_Floats;
    std::map<FastPropertyName, ColorRGBAf> m_Colors;
};

}  // namespace vexil

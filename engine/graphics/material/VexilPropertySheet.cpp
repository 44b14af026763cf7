/*
 * Stores a material's property values and moves them between their saved form and a run-time
 * sheet. AddShaderDefaults fills gaps in the saved values from a shader's defaults, and
 * AssignDefinedPropertiesTo carries the saved values back into a sheet built from such defaults.
 * Names pass through storage as text.
 */
#include "engine/graphics/material/VexilPropertySheet.h"

#include "engine/graphics/shader/properties/ShaderGlobals.h"
#include "engine/transfer/Transfer.h"

namespace vexil {

/// IDs differ from run to run, so a name is stored as its text.
template <>
struct SerializeTraits<FastPropertyName> {
    // Keeps the name from being handled as raw bytes, which would store the ID.
    static constexpr bool kIsPlainData = false;
    static constexpr bool kMayHoldReferences = false;

    static const char* GetTypeString() { return "FastPropertyName"; }

    template <class TransferFunction>
    static void Transfer(FastPropertyName& name, TransferFunction& transfer) {
        std::string text(GetPropertyNameString(name));
        transfer.Transfer(text, "name");
        // Only reading has new text to turn into an ID; in other transfers the name stays
        // unchanged.
        if constexpr (TransferFunction::kIsReading) name.Init(text);
    }
};

template <class TransferFunction>
void VexilTexEnv::Transfer(TransferFunction& transfer) {
    transfer.Transfer(m_Texture, "m_Texture");
    transfer.Transfer(m_Placement.scale, "m_Scale");
    transfer.Transfer(m_Placement.offset, "m_Offset");
}

template <class TransferFunction>
void VexilPropertySheet::Transfer(TransferFunction& transfer) {
    transfer.SetVersion(2);
    transfer.Transfer(m_TexEnvs, "m_TexEnvs");
    transfer.Transfer(m_Floats, "m_Floats");
    transfer.Transfer(m_Colors, "m_Colors");
}
VEXIL_INSTANTIATE_TRANSFER(VexilPropertySheet);

// try_emplace leaves existing entries alone, so a value saved as 0.5 stays when the default is 1.
// Textures start as null and take only the placement from the defaults.
void VexilPropertySheet::AddShaderDefaults(const ShaderLang::PropertySheet& defaults) {
    for (const auto& [name, value] : defaults.GetFloats()) m_Floats.try_emplace(name, value);
    for (const auto& [name, value] : defaults.GetVectors()) m_Colors.try_emplace(name, ShaderLang::ToColor(value));
    for (const auto& [name, entry] : defaults.GetTextures()) {
        m_TexEnvs.try_emplace(name, VexilTexEnv{nullptr, entry.slot.GetPlacement()});
    }
}

void VexilPropertySheet::AssignDefinedPropertiesTo(ShaderLang::PropertySheet& sheet) const {
    for (const auto& [name, value] : m_Floats) {
        // Without this test the sheet would gain properties that its shader does not declare.
        if (sheet.GetFloat(name)) sheet.SetFloat(name, value);
    }
    for (const auto& [name, color] : m_Colors) {
        if (sheet.GetVector(name)) sheet.SetVector(name, ShaderLang::ToVector(color));
    }
    for (const auto& [name, saved] : m_TexEnvs) {
        if (sheet.GetTexEnv(name))
            sheet.SetTexture(name, saved.m_Texture.Dereference()).SetPlacement(saved.m_Placement);
    }
}

}  // namespace vexil

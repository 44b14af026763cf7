#include "engine/graphics/shader/passes/Pass.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/shader/properties/BuiltinShaderParams.h"

namespace vexil::ShaderLang {
namespace {

LightMode ParseLightMode(std::string_view text) {
    static constexpr auto kNames =
        std::to_array<std::string_view>({"ALWAYS", "VERTEX", "VERTEXLM", "VERTEXLMRGBM", "FORWARDBASE", "FORWARDADD",
                                         "PREPASSBASE", "PREPASSFINAL", "SHADOWCASTER", "SHADOWCOLLECTOR"});
    if (const std::optional<size_t> index = FindName(kNames, ToUpperString(text)))
        return static_cast<LightMode>(*index);
    LogError("Invalid lightMode: " + std::string(text));
    return LightMode::kAlways;
}

}  // namespace

Pass::Pass(std::string name, const ShaderTagMap& tags, LightMode untaggedMode)
    : m_Name(std::move(name)), m_LightMode(untaggedMode) {
    if (const ShaderTagID mode = FindShaderTag(tags, "LIGHTMODE"); mode != ShaderTagID::kNone) {
        m_LightMode = ParseLightMode(GetShaderTagName(mode));
    }
    const std::string options = ToUpperString(GetShaderTagName(FindShaderTag(tags, "REQUIREOPTIONS")));
    if (options.find("SOFTVEGETATION") != std::string::npos) m_RequiredOptions |= kPassOptionSoftVegetation;
}

}  // namespace vexil::ShaderLang

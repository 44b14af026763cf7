/*
 * Derives a pass's light mode and required options from its tags at construction, matching the tag
 * values in any letter case.
 */
#include "engine/graphics/shader/passes/Pass.h"

#include "base/Log.h"
#include "base/text/Strings.h"
#include "engine/graphics/shader/properties/BuiltinShaderParams.h"

namespace vexil::ShaderLang {

std::optional<LightMode> FindLightMode(std::string_view name) {
    // The position found is cast straight to LightMode, so these names must stand in the order of
    // the enumerators: "forwardadd" is found at 5, which is kForwardAdd.
    static constexpr auto kNames =
        std::to_array<std::string_view>({"ALWAYS", "VERTEX", "VERTEXLM", "VERTEXLMRGBM", "FORWARDBASE", "FORWARDADD",
                                         "PREPASSBASE", "PREPASSFINAL", "SHADOWCASTER", "SHADOWCOLLECTOR"});
    const std::optional<size_t> index = FindName(kNames, ToUpperString(name));
    return index ? std::optional(static_cast<LightMode>(*index)) : std::nullopt;
}

Pass::Pass(std::string name, const ShaderTagMap& tags, LightMode untaggedMode)
    : m_Name(std::move(name)), m_LightMode(untaggedMode) {
    if (const ShaderTagID mode = FindShaderTag(tags, "LIGHTMODE"); mode != ShaderTagID::kNone) {
        // An unknown value gives kAlways after the error, not untaggedMode, which only serves
        // passes without the tag.
        const std::optional<LightMode> found = FindLightMode(GetShaderTagName(mode));
        if (!found) LogError("Invalid lightMode: " + std::string(GetShaderTagName(mode)));
        m_LightMode = found.value_or(LightMode::kAlways);
    }
    const std::string options = ToUpperString(GetShaderTagName(FindShaderTag(tags, "REQUIREOPTIONS")));
    // A substring search, so the option is also found among others in the same tag value.
    if (options.find("SOFTVEGETATION") != std::string::npos) m_RequiredOptions |= kPassOptionSoftVegetation;
}

}  // namespace vexil::ShaderLang

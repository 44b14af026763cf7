/*
 * Prepares a compiled shader for use by choosing a sub-shader for each rendering path and reading
 * its queue and projector tags. The constructor does both once; SetMaximumLOD can be called again
 * to repeat the choice under another limit.
 */
#include "engine/graphics/shader/IntShader.h"

#include <algorithm>

#include "base/Log.h"
#include "engine/graphics/shader/properties/ShaderGlobals.h"

namespace vexil::ShaderLang {

IntShader::IntShader(std::vector<SubShader> subShaders, PropertySheet defaults,
                     std::vector<InstanceID> referencedShaders)
    : m_SubShaders(std::move(subShaders)),
      m_Defaults(std::move(defaults)),
      m_ReferencedShaders(std::move(referencedShaders)) {
    for (SubShader& subShader : m_SubShaders) subShader.ComputeChannels(m_Defaults);
    SetMaximumLOD(std::nullopt);
    ReadTags();
}

void IntShader::SetMaximumLOD(std::optional<int> lod) {
    const int limit = lod.value_or(GetShaderGlobals().maximumLOD);
    // Starts at the last index, so the first path looked at is not held back.
    int earliestChoice = static_cast<int>(m_SubShaders.size()) - 1;
    for (const ShaderPath path : {kPathVertexLit, kPathLightmapped, kPathForward, kPathPrePass}) {
        const auto first = std::ranges::find_if(m_SubShaders, [&](const SubShader& subShader) {
            return subShader.GetLOD() <= limit && subShader.Serves(path);
        });
        // If none is found, the index equals the sub-shader count and cannot lower earliestChoice.
        // With vertex-lit at 1, a forward sub-shader at 2 is refused but one at 0 is chosen, and
        // then pre-pass needs 0 as well. Lightmapped is exempt from the test, yet its index still
        // limits the later paths.
        const auto index = static_cast<int>(first - m_SubShaders.begin());
        // A costlier path is not worth taking with a sub-shader that the author ranks below a simpler path's.
        const bool isChosen = first != m_SubShaders.end() && (path == kPathLightmapped || index <= earliestChoice);
        m_PathSubShaders[path] = isChosen ? std::optional(index) : std::nullopt;
        earliestChoice = std::min(earliestChoice, index);
    }
}

void IntShader::ReadTags() {
    // Only the first sub-shader's tag counts; without one, the queue keeps its initial value.
    if (const ShaderTagID queue = GetTag(GetShaderTagID("QUEUE"), true); queue != ShaderTagID::kNone) {
        const std::optional<int> parsed = ParseRenderQueue(GetShaderTagName(queue));
        if (!parsed) LogError("Undefined Queue: '" + std::string(GetShaderTagName(queue)) + "'");
        m_RenderQueue = parsed.value_or(kGeometryQueue);
    }
    m_IgnoresProjector = GetTag(GetShaderTagID("IGNOREPROJECTOR"), true) == GetShaderTagID("true");
}

ShaderTagID IntShader::GetTag(ShaderTagID key, bool firstOnly) const {
    for (const SubShader& subShader : m_SubShaders) {
        const ShaderTagID value = subShader.GetTag(key);
        if (value != ShaderTagID::kNone || firstOnly) return value;
    }
    return ShaderTagID::kNone;
}

}  // namespace vexil::ShaderLang

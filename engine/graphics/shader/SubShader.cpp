/*
 * Decides whether a sub-shader can run on the device and which rendering paths it has passes for.
 * Passes are shared between sub-shaders, so these methods change only the list and the values
 * derived from it.
 */
#include "engine/graphics/shader/SubShader.h"

#include <bitset>

namespace vexil::ShaderLang {

bool SubShader::CopyPassesNamed(const SubShader& source, std::string_view name) {
    const size_t countBefore = m_Passes.size();
    for (const auto& pass : source.m_Passes) {
        if (pass->GetName() == name) AddPass(pass);
    }
    return m_Passes.size() > countBefore;
}

bool SubShader::DropUnsupportedPasses(const PropertySheet& defaults) {
    // Removed before the check below, so that an unsupported pass of this mode cannot rule out the
    // sub-shader.
    std::erase_if(m_Passes, [&](const auto& pass) {
        return pass->GetLightMode() == LightMode::kVertexLMRGBM && !pass->IsSupported(defaults);
    });
    m_UnsupportedShadowPassCount = 0;
    for (const auto& pass : m_Passes) {
        if (pass->IsSupported(defaults)) continue;
        if (!pass->IsShadowPass()) return false;
        // GetPassCount subtracts these: three passes with one unsupported shadow pass count as
        // two, while GetPasses still gives three.
        ++m_UnsupportedShadowPassCount;
    }
    return true;
}

void SubShader::ComputeChannels(const PropertySheet& defaults) {
    // Cleared first because the passes add to it one after another.
    m_Channels = {};
    for (const auto& pass : m_Passes) pass->GetChannels(defaults, m_Channels);
}

bool SubShader::Serves(ShaderPath path) const {
    std::bitset<kShaderPathCount> paths;
    bool hasAlwaysPass = false;
    for (const auto& pass : m_Passes) {
        switch (pass->GetLightMode()) {
            case LightMode::kAlways: hasAlwaysPass = true; break;
            case LightMode::kVertex: paths.set(kPathVertexLit); break;
            case LightMode::kVertexLM:
            case LightMode::kVertexLMRGBM: paths.set(kPathLightmapped); break;
            case LightMode::kForwardBase: paths.set(kPathForward); break;
            case LightMode::kPrePassBase:
            case LightMode::kPrePassFinal: paths.set(kPathPrePass); break;
            default: break;
        }
    }
    // Always passes decide only when no pass names a path. Alone they serve vertex-lit and
    // forward; beside a ForwardBase pass the sub-shader serves forward only.
    if (paths.none() && hasAlwaysPass) paths.set(kPathVertexLit).set(kPathForward);
    return paths[path];
}

}  // namespace vexil::ShaderLang

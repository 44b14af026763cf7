#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/graphics/shader/passes/Pass.h"

namespace vexil::ShaderLang {

/// The ways in which an object can be rendered. Only the first two exist on this device.
enum ShaderPath { kPathVertexLit, kPathLightmapped, kPathForward, kPathPrePass, kShaderPathCount };

/// One way of achieving a shader's look. A copy shares the passes.
class SubShader {
public:
    SubShader(ShaderTagMap tags, int lod) : m_Tags(std::move(tags)), m_LOD(lod) {}

    void AddPass(std::shared_ptr<Pass> pass) { m_Passes.push_back(std::move(pass)); }
    /// Adds the passes of `source` with exactly this name, and tells whether there were any.
    bool CopyPassesNamed(const SubShader& source, std::string_view name);

    /// Tells whether the device can run the sub-shader. It can do without RGBM-lightmap passes, which are removed,
    /// and without shadow passes, which stay but do not count.
    bool DropUnsupportedPasses(const PropertySheet& defaults);
    /// Settles the bindings of every pass.
    void ComputeChannels(const PropertySheet& defaults);

    std::span<const std::shared_ptr<Pass>> GetPasses() const { return m_Passes; }
    int GetPassCount() const { return static_cast<int>(m_Passes.size()) - m_UnsupportedShadowPassCount; }
    /// Whether it has passes for that path.
    bool Serves(ShaderPath path) const;
    /// Everything that any of the passes reads.
    const ChannelAssigns& GetChannels() const { return m_Channels; }
    ShaderTagID GetTag(ShaderTagID key) const { return FindShaderTag(m_Tags, key); }
    int GetLOD() const { return m_LOD; }

private:
    std::vector<std::shared_ptr<Pass>> m_Passes;
    int m_UnsupportedShadowPassCount = 0;
    ShaderTagMap m_Tags;
    ChannelAssigns m_Channels;
    int m_LOD;
};

}  // namespace vexil::ShaderLang

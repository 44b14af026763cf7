#pragma once

#include <string_view>

#include "engine/graphics/device/VertexChannels.h"

namespace vexil {

/// The inputs of the pipeline that a vertex channel can feed.
enum BindingTarget : int {
    kTargetVertex = 1,
    kTargetColor = 2,
    kTargetNormal = 3,
    kTargetAllTexCoords = 4,  ///< Shorthand that a pass expands to each of its texture stages.
    kTargetTexCoord0 = 5,     ///< The first of eight, one for each texture unit.
    kTargetAttribute0 = 13,   ///< The first of sixteen inputs of GPU programs; they feed nothing here.
    kBindingTargetCount = 29,
};

constexpr BindingTarget TexCoordTarget(int textureUnit) {
    return static_cast<BindingTarget>(kTargetTexCoord0 + textureUnit);
}

/// The channel that shaders call `name`, in any letter case; kChannelNone for other names.
VertexChannel GetShaderChannelFromName(std::string_view name);

/// Whether `target` is the input that `source` feeds unless a shader says otherwise.
bool IsDefaultChannelBinding(VertexChannel source, BindingTarget target);

/// Which vertex channel feeds each input of the pipeline.
class ChannelAssigns {
public:
    ChannelAssigns() { m_Sources.fill(kChannelNone); }

    void Bind(VertexChannel source, BindingTarget target);
    /// The channel that fed `target` stays in the source mask.
    void Unbind(BindingTarget target);
    /// Takes over every binding of `other`.
    void MergeFrom(const ChannelAssigns& other);

    VertexChannel GetSource(int target) const { return m_Sources[target]; }
    /// Bit T is set when target T is bound.
    uint32_t GetTargetMask() const { return m_TargetMask; }
    /// The channels that a buffer must supply.
    VertexChannelMask GetSourceMask() const { return m_SourceMask; }
    bool IsEmpty() const { return m_TargetMask == 0; }
    /// Whether all bindings are default ones, so that the target mask alone identifies them.
    bool IsDefault() const { return m_IsDefault; }

private:
    void RecomputeDefaultFlag();

    std::array<VertexChannel, kBindingTargetCount> m_Sources;
    uint32_t m_TargetMask = 0;
    VertexChannelMask m_SourceMask = 0;
    bool m_IsDefault = true;
};

}  // namespace vexil

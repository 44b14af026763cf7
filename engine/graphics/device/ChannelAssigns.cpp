/*
 * Records which vertex channel feeds each pipeline input, and keeps two masks and a default flag
 * in step with that table. Binding updates them incrementally, while unbinding works the flag out
 * again from the whole table. Merging goes through Bind, so it maintains the same state.
 */
#include "engine/graphics/device/ChannelAssigns.h"

#include "base/text/Strings.h"

namespace vexil {

VertexChannel GetShaderChannelFromName(std::string_view name) {
    // The index found is cast to VertexChannel, so the order must match that enum: "texcoord1"
    // gives 4.
    static constexpr std::array<std::string_view, kVertexChannelCount> kNames = {"VERTEX",   "NORMAL",    "COLOR",
                                                                                 "TEXCOORD", "TEXCOORD1", "TANGENT"};
    for (int channel = 0; channel < kVertexChannelCount; ++channel) {
        if (EqualsIgnoreCase(name, kNames[channel])) return static_cast<VertexChannel>(channel);
    }
    return kChannelNone;
}

bool IsDefaultChannelBinding(VertexChannel source, BindingTarget target) {
    // Indexed by channel, in the same order as the names above: channel 5, TANGENT, defaults to
    // the third texture unit, target 7.
    static constexpr std::array kDefaultTargets = {kTargetVertex,     kTargetNormal,     kTargetColor,
                                                   TexCoordTarget(0), TexCoordTarget(1), TexCoordTarget(2)};
    return source != kChannelNone && kDefaultTargets[source] == target;
}

void ChannelAssigns::Bind(VertexChannel source, BindingTarget target) {
    m_Sources[target] = source;
    m_TargetMask |= 1u << target;
    m_SourceMask |= ChannelBit(source);
    m_IsDefault = m_IsDefault && IsDefaultChannelBinding(source, target);
}

void ChannelAssigns::Unbind(BindingTarget target) {
    m_Sources[target] = kChannelNone;
    m_TargetMask &= ~(1u << target);
    // The binding removed may have been the last one that was not default, which the old flag
    // alone cannot tell.
    RecomputeDefaultFlag();
}

void ChannelAssigns::MergeFrom(const ChannelAssigns& other) {
    for (int target = 0; target < kBindingTargetCount; ++target) {
        if (other.m_Sources[target] != kChannelNone) Bind(other.m_Sources[target], static_cast<BindingTarget>(target));
    }
}

void ChannelAssigns::RecomputeDefaultFlag() {
    m_IsDefault = true;
    for (int target = 0; target < kBindingTargetCount && m_IsDefault; ++target) {
        const VertexChannel source = m_Sources[target];
        // Unbound targets count as default, so an empty table is default too.
        m_IsDefault = source == kChannelNone || IsDefaultChannelBinding(source, static_cast<BindingTarget>(target));
    }
}

}  // namespace vexil

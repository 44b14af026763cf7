#pragma once

#include "engine/graphics/shader/passes/Pass.h"

namespace vexil::ShaderLang {

/// A pass that copies what the current camera has drawn so far into the global texture "_GrabTexture". Later passes
/// that sample it see, at each fragment, the pixel behind it.
class GrabPass final : public Pass {
public:
    GrabPass(std::string name, const ShaderTagMap& tags) : Pass(std::move(name), tags, LightMode::kAlways) {}

    bool IsSupported(const PropertySheet& defaults) const override;
    const ChannelAssigns* ApplyPass(const PropertySheet* sheet) const override;
};

/// For when the temporary render textures have been destroyed.
void ReleaseGrabTexture();

}  // namespace vexil::ShaderLang

#pragma once

#include <optional>

#include "engine/graphics/device/CombinerWord.h"
#include "engine/graphics/shader/properties/ValueRefs.h"

namespace vexil::ShaderLang {

/// One SetTexture command: what a texture unit samples and how it combines the sample with what came before.
struct TextureStage {
    FastPropertyName texture;
    FastPropertyName matrix;  ///< When given, replaces the texture slot's own matrix.
    CombinerWord colorCombiner{CombinerOperation::kReplace, kCombineTexture};
    CombinerWord alphaCombiner = colorCombiner.OfAlphas();
    std::optional<VectorRef> constantColor;
};

}  // namespace vexil::ShaderLang

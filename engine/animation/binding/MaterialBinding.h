#pragma once

#include <optional>
#include <string_view>

#include "engine/graphics/shader/properties/FastPropertyName.h"

namespace vexil {

class Renderer;

/// One number of one of a renderer's materials.
struct MaterialBinding {
    enum class Kind : uint8_t { kFloat, kColorComponent, kTexturePlacement };

    /// Reads an attribute such as "_Shininess", "_Color.a", "_MainTex.offset.y", "_MainTex.scale.x" or
    /// "_MainTex.rotation". A prefix such as "[1]." names a slot other than the first. Built-in properties are not the
    /// material's to set, and cannot be bound.
    static std::optional<MaterialBinding> Parse(std::string_view attribute);

    /// Writes to the renderer's own copy of the material. A slot that it does not have is skipped.
    void Write(Renderer& renderer, float value) const;

    int slot = 0;
    FastPropertyName property;
    Kind kind = Kind::kFloat;
    uint8_t component = 0;  ///< From 0 for red, or a `TexturePlacement::Component`.
};

}  // namespace vexil

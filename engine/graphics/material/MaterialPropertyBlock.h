#pragma once

#include <variant>

#include "engine/graphics/material/Material.h"

namespace vexil {

/// Property values that one renderer lays over its materials each time it is drawn.
class MaterialPropertyBlock {
public:
    using Value = std::variant<float, Vector4f, Matrix4x4f, PPtr<Texture>>;

    /// Of two values for one name, the later wins.
    void Add(FastPropertyName name, const Value& value) { m_Values.emplace_back(name, value); }
    /// Writes into the material's run-time sheet, where the values stay.
    void ApplyTo(Material& material) const;

private:
    std::vector<std::pair<FastPropertyName, Value>> m_Values;
};

}  // namespace vexil

#pragma once

#include <variant>

#include "engine/graphics/shader/properties/PropertySheet.h"
#include "engine/graphics/texture/Texture.h"
#include "engine/object/PPtr.h"

namespace vexil {

/// Property values that one renderer lays over its materials each time it is drawn.
class MaterialPropertyBlock {
public:
    using Value = std::variant<float, Vector4f, Matrix4x4f, PPtr<Texture>>;

    /// Of two values for one name, the later wins.
    void Add(FastPropertyName name, const Value& value) { m_Values.emplace_back(name, value); }
    void ApplyTo(ShaderLang::PropertySheet& sheet) const;

private:
    std::vector<std::pair<FastPropertyName, Value>> m_Values;
};

}  // namespace vexil

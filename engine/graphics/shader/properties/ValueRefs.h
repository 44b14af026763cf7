#pragma once

#include <array>

#include "base/math/Matrix4x4.h"
#include "base/math/Vector4.h"
#include "engine/graphics/shader/properties/FastPropertyName.h"

// Values in a shader that are either written out or name a property. They resolve against a material's sheet, which
// may be null, with the fallbacks of ShaderGlobals.h.

namespace vexil::ShaderLang {

class PropertySheet;

struct FloatRef {
    float value = 0;
    FastPropertyName property{};

    float Get(const PropertySheet* sheet) const;
};

struct VectorRef {
    std::array<FloatRef, 4> components{};  ///< Used unless the whole vector names a property.
    FastPropertyName property{};

    static VectorRef Literal(float x, float y, float z, float w) { return {{{{x}, {y}, {z}, {w}}}}; }

    Vector4f Get(const PropertySheet* sheet) const;
};

struct MatrixRef {
    Matrix4x4f value{};
    FastPropertyName property{};

    const Matrix4x4f& Get(const PropertySheet* sheet) const;
};

}  // namespace vexil::ShaderLang

/*
 * Each reference is resolved at the moment of use: a valid property name wins over the stored
 * literal and is looked up through the sheet.
 */
#include "engine/graphics/shader/properties/ValueRefs.h"

#include "engine/graphics/shader/properties/ShaderGlobals.h"

namespace vexil::ShaderLang {

float FloatRef::Get(const PropertySheet* sheet) const {
    return property.IsValid() ? GetFloatProperty(sheet, property) : value;
}

// A whole-vector name bypasses the components; otherwise each resolves separately, so literals and
// properties can mix.
Vector4f VectorRef::Get(const PropertySheet* sheet) const {
    if (property.IsValid()) return GetVectorProperty(sheet, property);
    return {components[0].Get(sheet), components[1].Get(sheet), components[2].Get(sheet), components[3].Get(sheet)};
}

const Matrix4x4f& MatrixRef::Get(const PropertySheet* sheet) const {
    return property.IsValid() ? GetMatrixProperty(sheet, property) : value;
}

}  // namespace vexil::ShaderLang
